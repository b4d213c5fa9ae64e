import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import type { Memory } from '../../../services/database/DBMemoryService.ts';
import { findMemoryOf } from '../../../services/memory/browser/memoryGraph.ts';
import { type CharacterGraph, readCharacterGraph } from '../../../services/memory/browser/readCharacterGraph.ts';
import { MemoryGraphView } from './MemoryGraphView.web.tsx';

interface Props {
  characterId: string;
  /** Called after a tap on a name, with its memory. */
  onSelectConvoSummary?: (memory: Memory | undefined) => void;
}

/** A character's newest memories as a 3D graph, as wide as the window. */
export function LTMNetworkGraph3D({ characterId, onSelectConvoSummary }: Props) {
  const [shown, setShown] = useState<CharacterGraph>();
  useEffect(() => {
    let isCurrent = true;
    setShown(undefined);
    readCharacterGraph(characterId).then((found) => isCurrent && setShown(found), console.error);
    return () => {
      isCurrent = false;
    };
  }, [characterId]);
  return (
    <View style={styles.view}>
      {shown ? (
        <MemoryGraphView
          graph={shown.graph}
          onChoose={({ name }) => onSelectConvoSummary?.(findMemoryOf(name, shown.memories))}
        />
      ) : (
        <Spinner />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ view: { width: '100%', aspectRatio: 1 / 1.2, justifyContent: 'center' } });
