/*
 * Draws one character of the hub grid as a pressable poster with name, source, creator and
 * download count. The tile computes its own width from the number of columns, so it relies on the
 * grid using the same gap.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { Poster } from '../../components/pictures/Poster.tsx';
import { t } from '../../i18n/translation.ts';
import type { HubCharacter } from '../../services/hub/HubCharacter.ts';
import { shortenString } from '../../services/utils/text.ts';

interface Props {
  character: HubCharacter;
  /** Number of columns in the grid. */
  columns: number;
  /**
   * Gets the character of the pressed tile, so the handler needs no lookup.
   */
  onPress: (character: HubCharacter) => void;
}

export const HubTile = memo(function HubTile({ character, columns, onPress }: Props) {
  // The visible name and source are shortened to fit the poster, while the accessible label keeps
  // the full name.
  const { name, source, creator, downloads, imageUrl } = character;
  // Three columns have two gaps between them, so two gaps are taken off before dividing by three.
  // The cast merely satisfies the width type, which knows percentages but not calc().
  const width = `calc((100% - ${(columns - 1) * space.m}px) / ${columns})` as '50%';
  return (
    <Press aria-label={name} onPress={() => onPress(character)} style={[styles.tile, { width }]}>
      <Poster wordy source={imageUrl} style={styles.poster}>
        <Text as="label" boxed numberOfLines={2} style={onPicture}>
          {shortenString(name, 40)}
        </Text>
        <Text as="small" boxed numberOfLines={1} style={styles.source}>
          {source ? t('From {{source}}', { source: shortenString(source, 20) }) : t('Original Character')}
        </Text>
        <View style={styles.foot}>
          <Text as="small" boxed numberOfLines={1} style={styles.creator}>
            {`@${creator}`}
          </Text>
          <Text as="small" boxed style={styles.downloads}>
            {`↓ ${downloads}`}
          </Text>
        </View>
      </Poster>
    </Press>
  );
});

const styles = StyleSheet.create({
  tile: { aspectRatio: 1 / 1.4 },
  poster: { flex: 1 },
  source: { color: colour.secondaryText },
  foot: { flexDirection: 'row', gap: space.s },
  creator: { flex: 1 },
  downloads: { color: colour.text },
});
