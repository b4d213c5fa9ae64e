/*
 * Lets the user choose an image model and generate a profile image and a background from the texts
 * written so far. Two stores of the creator feed it: the main one holds the texts, the finished
 * pictures and the busy flag, and the one under creator.pictures holds the model and the status
 * line. A press on a slot's button runs the generation, the result is read back from the main
 * store, and the screen is told so that it can scroll here.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, roomForText, space } from '../../../../design/theme.ts';
import { AdvancedOptions } from '../../../components/controls/AdvancedOptions.tsx';
import { modelPicture } from '../../../components/images/modelPicture.ts';
import { SDModelSelectionBottomSheet } from '../../../components/images/SDModelSelectionBottomSheet.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { t } from '../../../i18n/translation.ts';
import type { CharacterCreator } from '../../../services/characters/creator/CharacterCreator.ts';
import type { CreatorPicture } from '../../../services/characters/creator/CreatorPictures.ts';

interface Props {
  creator: CharacterCreator;
  /** Called when a picture is finished. */
  onFinished: () => void;
}

/**
 * The keys are the fields of the creator's data that hold the pictures, and needs names the text
 * field a picture depends on. With charDesc empty, for example, the imgUrl slot shows its missing
 * message. The const assertion keeps these names as literal types, so they can index the data.
 */
const TEXTS = {
  imgUrl: {
    title: 'Character Image',
    needs: 'charDesc',
    missing: 'You need to generate a character description first',
  },
  bgImgUrl: {
    title: 'Character Background',
    needs: 'charScenario',
    missing: 'You need to generate a character scenario first',
  },
} as const;

/** Generates the pictures of the character from its texts. */
export function Pictures({ creator, onFinished }: Props) {
  // One status line serves both slots. It is announced politely to screen readers, and a falsy
  // status removes it.
  const status = useStore(creator.pictures.state, (state) => state.status);
  return (
    <Section title={t('Generate images (optional)')} gap={space.m}>
      <Text as="note">{t('Generate a character profile image using the generated description.')}</Text>
      <AdvancedOptions>
        <Model creator={creator} />
      </AdvancedOptions>
      <View style={styles.pair}>
        <Slot which="imgUrl" creator={creator} onFinished={onFinished} />
        <Slot which="bgImgUrl" creator={creator} onFinished={onFinished} />
      </View>
      {status ? (
        <Text as="note" aria-live="polite">
          {t(status)}
        </Text>
      ) : null}
    </Section>
  );
}

/**
 * Shows the chosen model and opens the list to change it. It has its own subscription to the
 * model, apart from the status that its parent reads.
 */
function Model({ creator }: Pick<Props, 'creator'>) {
  const { pictures } = creator;
  const model = useStore(pictures.state, (state) => state.model);
  const [isChoosing, setChoosing] = useState(false);
  return (
    <>
      <Card
        lead={<AppImage source={modelPicture(model).source} side={96} style={styles.model} />}
        title={model.name}
        detail={t('Stable Diffusion Model')}
        opens
        onPress={() => setChoosing(true)}
      />
      <SDModelSelectionBottomSheet
        visible={isChoosing}
        selectedModelId={model.id}
        onSelectModel={(chosen) => {
          // The choice is written directly to the pictures store, where it outlives this row; only
          // the open state of the list is local.
          pictures.state.setState({ model: chosen });
          setChoosing(false);
        }}
        onClose={() => setChoosing(false)}
      />
    </>
  );
}

/**
 * The busy flag belongs to the whole creator, so while a text or the other picture is generated
 * this button is busy too. The note about a missing text is hidden during that time.
 */
function Slot({ which, creator, onFinished }: Props & { which: CreatorPicture }) {
  const { data, isBusy } = useStore(creator.state);
  const { title, needs, missing } = TEXTS[which];
  // Empty until something is generated, and null again after Remove. The fallback image then
  // stands in at 40% opacity, so it isn't taken for a real picture.
  const picture = data[which];
  // The finish callback runs only on a truthy result, so a failed or stopped generation doesn't
  // move the page.
  const paint = async () => {
    if (await creator.pictures.generate(which)) onFinished();
  };
  return (
    <View style={styles.slot}>
      <AppImage
        source={picture}
        fallback="default_character_bg.jpg"
        label={t(title)}
        style={[styles.picture, !picture && styles.faint]}
      />
      <Button soft busy={isBusy} onPress={() => void paint()}>
        {`${t('Generate')}\n${t(title)}`}
      </Button>
      {picture ? (
        <Button kind="danger" soft onPress={() => creator.change({ [which]: null })}>
          {t('Remove')}
        </Button>
      ) : null}
      {data[needs] || isBusy ? null : <Text as="small">{t(missing)}</Text>}
    </View>
  );
}

/**
 * The ratio sets the height from the width: a picture 150 wide becomes 200 high. The pair wraps
 * when both slots don't fit side by side.
 */
const styles = StyleSheet.create({
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  slot: { ...roomForText(2 * space.l), gap: space.s },
  picture: { aspectRatio: 3 / 4, borderRadius: radius.l, borderWidth: 1, borderColor: colour.hairline },
  faint: { opacity: 0.4 },
  model: { width: 44, height: 44, borderRadius: radius.m },
});
