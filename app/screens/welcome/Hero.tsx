/*
 * Shows a character's first name, an invitation and a picture inside one pressable area, so a tap
 * on any of them calls onPress. The character with the id 'veyra' gets the animated figure, others
 * a ringed portrait. Both are drawn with the same SIZE, so the choice of character does not shift
 * what stands below.
 */
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius } from '../../../design/theme.ts';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { getFirstName } from '../../services/utils/text.ts';
import { AssistantFigure, SIZE } from './AssistantFigure.tsx';

/** The picture of the default character. */
export function Hero({ character, onPress }: { character: Character; onPress: () => void }) {
  // The name comes from the character card. What getFirstName makes of it is kept to one line, so
  // a long name is cut instead of pushing the picture down.
  const { name } = character.charCard.data;
  return (
    <Press onPress={onPress} style={styles.hero}>
      <Text numberOfLines={1} style={[onPicture, styles.name]}>
        {getFirstName(name)}
      </Text>
      <LocalisedText as="display" style={[onPicture, styles.invitation]}>
        Tap to chat
      </LocalisedText>
      <View style={styles.face}>
        {character.id === 'veyra' ? (
          <AssistantFigure />
        ) : (
          <Portrait source={character.imageName} name="" size={SIZE} ring />
        )}
      </View>
    </Press>
  );
}

const styles = StyleSheet.create({
  hero: { alignSelf: 'center', alignItems: 'center', borderRadius: radius.xl },
  name: { color: colour.secondaryText },
  invitation: { textAlign: 'center' },
  face: { marginVertical: 28 },
});
