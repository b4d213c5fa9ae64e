/*
 * Card that shows whether the character's chats have an animated background and lets the user add,
 * change or remove it. The string in the editor's state drives both halves: the preview on one
 * side and the texts and buttons on the other. Choosing only raises a flag for the type dialog,
 * while removing goes directly to the editor's pictures.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../../design/Icon.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, elevation, radius, roomForText, shade, space } from '../../../../design/theme.ts';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { t } from '../../../i18n/translation.ts';
import { FIGURES } from './figures.ts';
import { SmallButton } from './SmallButton.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** The animated figure in the character's chats. */
export function AnimatedBackgroundCard() {
  const { core, pictures } = useEditor();
  // Holds the chosen background as a string; a falsy value means there is none, and the card then
  // offers to add one.
  const animation = useEditorState((state) => state.chatAnimatedBackgroundImage);
  // Shared by the preview and the small button, so both ways lead to the same dialog.
  const choose = () => core.state.setState({ showAnimatedBackgroundTypeDialog: true });
  // The label lies on a darkened picture when there is an animation and on a light tint of the
  // card when there is none, so its colour has to change with it.
  const foreground = animation ? colour.text : colour.primary;
  // The preview is a stock figure for the kind of animation, not the chosen file. A string
  // starting with "live2d-" gets the Live2D figure and any other the Rive one. Picture, veil and
  // label must stay in this order, as later siblings are painted over earlier ones: the veil
  // darkens the picture but not the label.
  return (
    <View style={styles.card}>
      <Press
        aria-label={t('{{picture}}: preview', { picture: t('Animated Background') })}
        onPress={choose}
        style={[styles.preview, !animation && styles.empty]}
      >
        {animation ? (
          <>
            <AppImage
              source={animation.startsWith('live2d-') ? FIGURES.live2d : FIGURES.rive}
              style={StyleSheet.absoluteFill}
            />
            <View style={styles.veil} />
          </>
        ) : null}
        <View style={styles.call}>
          <Icon name={animation ? 'ph:pencil-simple' : 'ph:plus'} size={26} color={foreground} />
          <Text as="strong" boxed style={[styles.label, { color: foreground }]}>
            {t(animation ? 'Change' : 'Add Background')}
          </Text>
        </View>
      </Press>
      <View style={styles.side}>
        <View style={styles.words}>
          <Text as="label">{t('Animated Background')}</Text>
          <Text as="note">{t('Animated background for your character')}</Text>
        </View>
        <View style={styles.buttons}>
          <SmallButton icon={animation ? undefined : 'ph:plus'} onPress={choose}>
            {t(animation ? 'Change' : 'Add')}
          </SmallButton>
          {animation ? (
            <SmallButton danger onPress={() => pictures.clearCharacterChatAnimatedBgImage()}>
              {t('Remove')}
            </SmallButton>
          ) : null}
        </View>
      </View>
    </View>
  );
}

/**
 * The preview takes 38% of the width but at least 108: in 300 it is 114 wide, while in 250 the 95
 * is raised to 108. Its hidden overflow clips the picture to the rounded corners. The card wraps,
 * so the texts can move below the preview.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    padding: space.m,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  preview: {
    width: '38%',
    minWidth: 108,
    minHeight: 120,
    justifyContent: 'center',
    padding: space.s,
    borderRadius: radius.m,
    overflow: 'hidden',
  },
  call: { alignItems: 'center', gap: 6 },
  empty: { borderWidth: 1, borderStyle: 'dashed', borderColor: colour.tintLine, backgroundColor: colour.tint },
  veil: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.45) },
  label: { textAlign: 'center' },
  side: { ...roomForText(), justifyContent: 'space-between', gap: space.m },
  words: { gap: 2 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
});
