/*
 * Shows one emotion as a tile with its picture, or with the chat background when it has none.
 * Pressing the tile lets the expressions part of the editor pick an image for that name, and the
 * new picture arrives through the props. The fallback reads the background from the editor's state
 * itself, so it follows a change made on another tab.
 */
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, onPicture, radius, shade, space } from '../../../../design/theme.ts';
import { DarkOverlay } from '../../../components/pictures/DarkOverlay.tsx';
import { Gradient } from '../../../components/pictures/Gradient.tsx';
import { t } from '../../../i18n/translation.ts';
import { SENTIMENT_EMOJIS } from '../../../models/sentiments.ts';
import type { ImageReference } from '../../../services/utils/pickedImages.ts';
import { ownValue } from '../../../services/utils/values.ts';
import { imageSource } from './imageSource.ts';
import { PictureOrVideo } from './PictureOrVideo.tsx';
import { SmallButton } from './SmallButton.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** The picture of an emotion. A press selects another one. */
export function ExpressionCell({ name, picture }: { name: string; picture: ImageReference }) {
  const { expressions } = useEditor();
  // Without a source the tile shows the fallback and the Remove button disappears, as there is
  // nothing to remove.
  const source = imageSource(picture);
  // A name with an emoji in the table is translated and shown with it. One without is shown
  // exactly as it is, untranslated.
  const emoji = ownValue(SENTIMENT_EMOJIS, name);
  return (
    <View style={styles.cell}>
      <Press onPress={() => void expressions.selectCharacterExpressionImage(name)} style={styles.picture}>
        {source ? <PictureOrVideo source={source} side={SIDE} /> : <ChatBackground />}
        <Gradient colors={FOOT} style={styles.foot} />
        <Text as="label" boxed numberOfLines={1} style={[onPicture, styles.name]}>
          {emoji ? `${emoji} ${t(name)}` : name}
        </Text>
      </Press>
      {source ? (
        <SmallButton danger onPress={() => expressions.removeCharacterExpressionImage(name)}>
          {t('Remove')}
        </SmallButton>
      ) : null}
    </View>
  );
}

function ChatBackground() {
  // Two fallbacks follow each other: the emotion's picture gives way to the character's chat
  // background, and that to the bundled default.
  const background = useEditorState((state) => imageSource(state.chatBackgroundImage));
  return (
    <>
      <PictureOrVideo source={background ?? 'default_character_bg.jpg'} side={SIDE} />
      <DarkOverlay opacity={0.7} />
      <View style={styles.middle}>
        <Text as="note" boxed style={styles.note}>
          {t('Using default chat background image')}
        </Text>
      </View>
    </>
  );
}

const SIDE = 400;
/**
 * Runs from clear to dark towards the bottom edge, which keeps the name readable on a bright
 * picture.
 */
const FOOT = [shade(0), shade(0.75)];

/**
 * Half a space.s of padding on each side puts a full space.s between two neighbouring tiles. The
 * picture clips its content, as the image would otherwise cover the rounded corners.
 */
const styles = StyleSheet.create({
  cell: { width: '50%', gap: space.s, padding: space.s / 2, marginBottom: space.s },
  picture: {
    height: 250,
    justifyContent: 'flex-end',
    borderRadius: radius.l,
    backgroundColor: colour.field,
    overflow: 'hidden',
  },
  foot: { position: 'absolute', left: 0, right: 0, bottom: 0, height: 110 },
  name: { padding: space.m },
  middle: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', padding: space.m },
  note: { textAlign: 'center', color: colour.text },
});
