/*
 * Draws one chat message: a small portrait and a name, with the Markdown text in a coloured bubble
 * below. The gallery's chat screens pass these as children to the room, which puts them in order.
 */
import { StyleSheet, View } from 'react-native';
import { Markdown } from '../../../app/components/Markdown/Markdown.tsx';
import { Portrait } from '../../../app/components/Portrait.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, onPicture, radius, space } from '../../../app/components/theme.ts';

interface Props {
  /**
   * Also tells the two sides apart: with a picture the bubble takes the colour for theirs, without
   * one the colour for mine.
   */
  picture?: string;
  name: string;
  text: string;
  /**
   * Passed straight on to Markdown, for a text that is still being written.
   */
  growing?: boolean;
}

export const Bubble = ({ picture, name, text, growing }: Props) => (
  <View style={styles.message}>
    <View style={styles.head}>
      <Portrait source={picture} name={name} size={25} />
      <Text as="strong" style={onPicture}>
        {name}
      </Text>
    </View>
    <View style={styles.body}>
      <View style={[styles.bubble, { backgroundColor: picture ? colour.theirs : colour.mine }]}>
        <Markdown text={text} growing={growing} />
      </View>
    </View>
  </View>
);

/**
 * The bubble is as wide as its text and stops at the full width of the body. The top left corner
 * has its own smaller radius, which wins over the general one.
 */
const styles = StyleSheet.create({
  message: { gap: space.s },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  body: { marginLeft: 30 },
  bubble: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: radius.l,
    borderTopLeftRadius: 6,
  },
});
