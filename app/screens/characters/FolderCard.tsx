import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture } from '../../../design/theme.ts';
import { Poster } from '../../components/pictures/Poster.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { shortName } from './CharacterCard.tsx';

interface Props {
  name: string;
  characters: readonly Character[];
  /** Hides the number of characters. */
  small?: boolean;
}

/** A folder, shown as a pile of cards. */
export const FolderCard = memo(function FolderCard({ name, characters, small }: Props) {
  const [first, second, third] = characters;
  const peek = small ? 5 : 10;
  return (
    <View style={StyleSheet.absoluteFill}>
      {third ? <Poster source={third.imageName} style={[styles.behind, styles.last]} /> : null}
      {second ? <Poster source={second.imageName} style={[styles.behind, styles.middle, { top: peek }]} /> : null}
      <Poster source={first?.imageName} style={[styles.front, { top: 2 * peek + 1 }]}>
        <Text as={small ? 'strong' : 'label'} boxed numberOfLines={2} style={[onPicture, small && shortName]}>
          {name || t('New Folder')}
        </Text>
        {small ? null : (
          <Text as="small" boxed style={styles.count}>
            {t(characters.length === 1 ? '{{count}} character' : '{{count}} characters', { count: characters.length })}
          </Text>
        )}
      </Poster>
    </View>
  );
});

const styles = StyleSheet.create({
  behind: { position: 'absolute', height: '50%' },
  last: { left: '13%', right: '13%', top: 0, opacity: 0.7 },
  middle: { left: '6%', right: '6%', opacity: 0.9 },
  front: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  count: { color: colour.secondaryText },
});
