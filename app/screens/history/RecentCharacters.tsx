import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { truncate } from '../../services/utils/text.ts';

interface Props {
  characters: Character[];
  onSelect: (character: Character) => void;
  onShowAll: () => void;
}

/** The characters of the latest chats. A press starts a new chat. */
export const RecentCharacters = memo(function RecentCharacters({ characters, onSelect, onShowAll }: Props) {
  return (
    <HorizontalScroller style={styles.row} contentContainerStyle={styles.faces}>
      <Press style={styles.face} onPress={onShowAll}>
        <View style={styles.all}>
          <Icon name="ph:users-three" color={colour.primary} />
        </View>
        <LocalisedText as="small" boxed numberOfLines={2} style={styles.name}>
          Select Character
        </LocalisedText>
      </Press>
      {characters.map((character) => {
        const { name } = character.charCard.data;
        return (
          <Press key={character.id} aria-label={name} style={styles.face} onPress={() => onSelect(character)}>
            <Portrait source={character.imageName} name="" size={60} />
            <Text as="small" boxed numberOfLines={1} style={styles.name}>
              {truncate(name, 10)}
            </Text>
          </Press>
        );
      })}
    </HorizontalScroller>
  );
});

const styles = StyleSheet.create({
  row: { marginTop: space.s },
  faces: { gap: 6, paddingHorizontal: space.s, paddingVertical: 4 },
  face: { width: 76, alignItems: 'center', gap: 6 },
  name: { color: colour.secondaryText, textAlign: 'center' },
  all: {
    width: 60,
    height: 60,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.tint,
  },
});
