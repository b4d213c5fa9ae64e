/*
 * Lets the user choose or generate the two pictures of a scene, the chat background and the icon,
 * and pick the model that generates them. The work is done by the editor's pictures object, which
 * is told the name of the picture to fill; results and progress are read from the editor's store.
 * The model settings stay folded until asked for, and a chosen model is written back into that
 * same store.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius, shade, space } from '../../../design/theme.ts';
import { ShowMoreButton } from '../../components/controls/ShowMoreButton.tsx';
import { modelPicture } from '../../components/images/modelPicture.ts';
import { SDModelSelectionBottomSheet } from '../../components/images/SDModelSelectionBottomSheet.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Poster } from '../../components/pictures/Poster.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { shownIcon } from '../../services/roleplay/scenePictures.ts';

interface Props {
  editor: SceneEditor;
}

/** The pictures of the scene. The user picks them, or they are generated from the description. */
export function SceneImages({ editor }: Props) {
  const { pictures } = editor;
  // The icon is computed from the state by shownIcon, whereas the background is read directly from
  // its field.
  const icon = useStore(editor.state, shownIcon);
  const background = useStore(editor.state, (state) => state.chatBackgroundImage);
  const status = useStore(editor.state, (state) => state.imageStatus);
  // The same name goes to select and generate for one picture: chatBackgroundImage for the
  // background, image for the icon. Mixing them up would fill the other picture. Their promises
  // are dropped with void, so progress has to be seen through the status line, which disappears
  // when the status is empty.
  return (
    <Section title={t('Images')} gap={space.m}>
      <View style={styles.pair}>
        <SceneImage
          label={`${t('Change Chat')}\n${t('Background')}`}
          source={background}
          onChange={() => void pictures.select('chatBackgroundImage')}
          onGenerate={() => void pictures.generate('chatBackgroundImage')}
        />
        <SceneImage
          round
          label={`${t('Change Scene')}\n${t('Icon')}`}
          source={icon}
          onChange={() => void pictures.select('image')}
          onGenerate={() => void pictures.generate('image')}
        />
      </View>
      {status ? (
        <Text as="note" role="status" style={onPicture}>
          {t(status)}
        </Text>
      ) : null}
      <ImageModel editor={editor} />
    </Section>
  );
}

interface PictureProps {
  /** Should have two lines. */
  label: string;
  source: string;
  /**
   * Chooses the round preview of the icon; left out, the picture fills the full width.
   */
  round?: boolean;
  onChange: () => void;
  onGenerate: () => void;
}

/**
 * Two separate press areas share one card: picture and label choose an image, the lower row
 * generates one. The upper area grows, so when one label wraps onto more lines than the other,
 * both generate rows still line up at the bottom of the equally high cards.
 */
function SceneImage({ label, source, round, onChange, onGenerate }: PictureProps) {
  return (
    <View style={styles.picture}>
      <Press onPress={onChange} style={styles.change}>
        <View style={styles.preview}>
          <AppImage source={source} side={400} style={round ? styles.round : styles.wide} />
          <View style={styles.pick}>
            <Icon name="ph:image-square" size={18} />
          </View>
        </View>
        <Text as="strong" style={styles.label}>
          {label}
        </Text>
      </Press>
      <Press onPress={onGenerate} style={styles.generate}>
        <Icon name="ph:paint-brush-fill" size={18} color={colour.primary} />
        <Text as="strong" style={styles.blue}>
          {t('Generate')}
        </Text>
      </Press>
    </View>
  );
}

/** Selects the image model. */
function ImageModel({ editor }: Props) {
  // May be empty, in which case the settings cannot be drawn, as both the poster and the selection
  // need a model.
  const model = useStore(editor.state, (state) => state.imageModel);
  // Never set back to false here, so once opened, the settings stay open until the component
  // unmounts.
  const [isShown, setShown] = useState(false);
  const [isChoosing, setChoosing] = useState(false);
  // A press while there is no model is not lost: isShown remains true, and the settings appear as
  // soon as the store has a model. Until then the button stays in place.
  if (!isShown || !model) {
    return (
      <ShowMoreButton isOpen={false} onPress={() => setShown(true)}>
        {t('Show image generation settings')}
      </ShowMoreButton>
    );
  }
  // The poster shows the current model and opens the selection when pressed; the sheet is mounted
  // only while the user is choosing.
  return (
    <View style={styles.model}>
      <Text as="strong" style={onPicture}>
        {t('Stable Diffusion Model')}
      </Text>
      <Press onPress={() => setChoosing(true)}>
        <Poster source={modelPicture(model).source} style={styles.tile}>
          <Text as="label" style={onPicture}>
            {model.name}
          </Text>
        </Poster>
      </Press>
      {isChoosing ? (
        <SDModelSelectionBottomSheet
          selectedModelId={model.id}
          onSelectModel={(imageModel) => {
            // Merges the one field into the editor's state, leaving the rest of the scene as it
            // is. The subscription above then redraws the poster with the new model, so nothing
            // has to be passed back.
            editor.state.setState({ imageModel });
            setChoosing(false);
          }}
          onClose={() => setChoosing(false)}
        />
      ) : null}
    </View>
  );
}

/**
 * Shared by the preview area and the wide picture, so the background fills its area exactly. The
 * round icon of 96 is centred in the same area, with 12 left above and below, which keeps both
 * cards alike in height.
 */
const HEIGHT = 120;

/**
 * Hidden overflow clips the background to the card's rounded corners. The radius of 48 is half the
 * icon's side, which makes it a circle; change both together.
 */
const styles = StyleSheet.create({
  pair: { flexDirection: 'row', gap: space.m },
  picture: {
    flex: 1,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    overflow: 'hidden',
  },
  change: { flexGrow: 1, alignItems: 'center', gap: space.s, paddingBottom: space.s },
  preview: { width: '100%', height: HEIGHT, alignItems: 'center', justifyContent: 'center' },
  wide: { width: '100%', height: HEIGHT },
  round: { width: 96, height: 96, borderRadius: 48 },
  pick: {
    position: 'absolute',
    right: 8,
    bottom: 8,
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: shade(0.5),
  },
  label: { textAlign: 'center' },
  generate: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: 44,
    borderTopWidth: 1,
    borderTopColor: colour.hairline,
  },
  blue: { color: colour.primary },
  model: { alignItems: 'flex-start', gap: space.s },
  tile: { width: 160, height: 160 },
});
