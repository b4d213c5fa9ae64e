/*
 * Reads a character's relationships and draws them into a square box. The first effect loads the
 * network into state, and the second hands it with the box's element to NetworkDrawing.
 */
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import { t } from '../../../i18n/translation.ts';
import { type ClusterNetwork, readClusterNetwork } from '../../../services/memory/browser/clusterNetwork.ts';
import { NetworkDrawing } from './NetworkDrawing.web.ts';

interface Props {
  characterId: string;
  /** Also its height. */
  width: number;
  /** Shows only this memory instead of the newest ones. */
  filterByConvoSummaryId?: number;
}

/** The relationships in memories as a flat graph. Screen readers get them as text elsewhere. */
export function LTMNetworkGraph({ characterId, width, filterByConvoSummaryId = 0 }: Props) {
  const box = useRef<View>(null);
  const [network, setNetwork] = useState<ClusterNetwork>();
  const empty = t('No Relationships Yet');
  // If the character or filter changes during a read, the cleanup marks that read as outdated, so
  // a late answer can't replace the newer one. A failed read is only logged and leaves the box as
  // it was.
  useEffect(() => {
    let isCurrent = true;
    const show = (found: ClusterNetwork) => isCurrent && setNetwork(found);
    readClusterNetwork(characterId, filterByConvoSummaryId, empty).then(show, console.error);
    return () => {
      isCurrent = false;
    };
  }, [characterId, filterByConvoSummaryId, empty]);
  // A new network or width closes the old drawing before the next one uses the same element.
  useEffect(() => {
    if (!network) return;
    const drawing = new NetworkDrawing(box.current as unknown as HTMLElement, network, width);
    return () => drawing.close();
  }, [network, width]);
  return (
    <View ref={box} style={{ width, height: width, alignSelf: 'center', justifyContent: 'center' }}>
      {network ? null : <Spinner />}
    </View>
  );
}
