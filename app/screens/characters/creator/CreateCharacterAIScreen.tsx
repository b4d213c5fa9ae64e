/*
 * Screen that leads from a name through generated texts and pictures to a saved character. One
 * CharacterCreator, made here and opened and closed with the screen, holds the shared state; the
 * step fields, the pictures and the sheet read it and write back to it. The screen itself keeps
 * which step's sheet is open and where the pictures start. Once a description exists, a summary
 * with the save button appears, and a successful save hands over to the character editor.
 */
import { useEffect, useRef, useState } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, space } from '../../../../design/theme.ts';
import { Field } from '../../../components/controls/Field.tsx';
import { ShowMoreButton } from '../../../components/controls/ShowMoreButton.tsx';
import { Body } from '../../../components/layout/Body.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { t } from '../../../i18n/translation.ts';
import { CREATECHARACTERAI_APP } from '../../../models/apps/VEYRA_APPS.ts';
import { CharacterCreator } from '../../../services/characters/creator/CharacterCreator.ts';
import type { CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';
import { Pictures } from './Pictures.tsx';
import { StepField } from './StepField.tsx';
import { StepSheet } from './StepSheet.tsx';

/**
 * The order matters to the user: the messages in STEP_TEXTS ask for a description before a
 * personality and for a personality before a scenario.
 */
const STEPS: CreatorStep[] = ['description', 'personality', 'scenario'];

/**
 * Each paragraph goes to t on its own and the results are joined with a blank line, so a paragraph
 * is translated as a whole.
 */
const HELP = [
  "1. Choose keywords for your character's physical appearance, personality, and scenario. (Mix and match a variety of them so the AI has some variety to work with. It doesn't have to be keywords, you can write full sentences as well.)",
  '2. Tap "Generate Character Description" to generate a character description based on the keywords you entered.',
  '3. Generating personality and images are optional. Generating images require you to have the Veyra Stable Diffusion mini-app installed. (You will also need to download and select a suitable SD model.)',
];

/** Creates a character with the user's chat model. */
export default function CreateCharacterAIScreen({ navigation }: ScreenProps<'CreateCharacterAIScreen'>) {
  // The initialiser function makes the creator once per mounted screen. Called directly in the
  // render, the constructor would run again on each update, and the typed texts live in this
  // object.
  const [creator] = useState(() => new CharacterCreator());
  const { data, nameError, isBusy } = useStore(creator.state);
  // Null means that no sheet is open; otherwise it names the step whose sheet is shown.
  const [step, setStep] = useState<CreatorStep | null>(null);
  const body = useRef<ScrollView>(null);
  // A ref and not state, because the position is needed only when scrolling and a new measurement
  // shouldn't cause a render.
  const picturesTop = useRef(0);
  // The creator stays the same while the screen is mounted, so this opens it on mounting and
  // closes it on leaving. An effect can't return a promise as its cleanup, hence the void.
  useEffect(() => {
    void creator.open();
    return () => void creator.close();
  }, [creator]);
  // A character id means success. On null the screen stays as it is, and if the name was the
  // reason it scrolls to the top, where the name field shows the error. The error is read from the
  // store with getState, because the nameError of this closure dates from the render before the
  // save.
  const save = async () => {
    const characterId = await creator.onConfirmCharacter();
    // Not below it: from here it would be saved as another character.
    if (characterId !== null) navigation.replace('CreateCharacterScreen', { characterId });
    else if (creator.state.getState().nameError) body.current?.scrollTo({ y: 0, animated: true });
  };
  // The confirm section depends on charDesc, so clearing the description also takes away the save
  // button. The personality is optional, and an empty one is summarised as N/A. The sheet stands
  // outside the body, so it doesn't scroll with the fields.
  return (
    <Screen picture={CREATECHARACTERAI_APP.thumbnail} focus="80%" cover={0.8}>
      <Header title={t('Create Character (AI)')} onBack={navigation.goBack} />
      <Body ref={body}>
        <HowItWorks />
        <Field
          label={t('Character Name')}
          value={data.charName}
          onChangeText={(charName) => creator.change({ charName })}
          error={nameError && t(nameError)}
          hint={t('Type a character name manually; LLMs are terrible at generating names.')}
        />
        {STEPS.map((one) => (
          <StepField key={one} creator={creator} step={one} onGenerate={() => setStep(one)} />
        ))}
        <View
          onLayout={({ nativeEvent }) => {
            // Measured again on each layout change, since the fields above can grow as texts are
            // written. The scroll after a finished picture would otherwise go to an old position.
            picturesTop.current = nativeEvent.layout.y;
          }}
        >
          <Pictures
            creator={creator}
            onFinished={() => body.current?.scrollTo({ y: picturesTop.current, animated: true })}
          />
        </View>
        {data.charDesc ? (
          <Section title={t('Confirm Character')} gap={space.m}>
            <View style={styles.summary}>
              <Text as="strong">{t('Character description:')}</Text>
              <Text as="note">{data.charDesc}</Text>
              <Text as="strong" style={styles.next}>
                {t('Personality:')}
              </Text>
              <Text as="note">{data.charPersonality || t('N/A')}</Text>
            </View>
            <Button busy={isBusy} onPress={() => void save()}>
              {t('Save Character')}
            </Button>
            <Text as="small">
              {t('You will get a chance to edit other areas of the character in the next screen.')}
            </Text>
          </Section>
        ) : null}
      </Body>
      {step ? <StepSheet creator={creator} step={step} onClose={() => setStep(null)} /> : null}
    </Screen>
  );
}

/**
 * The explanation starts closed, and its state is lost when the screen unmounts.
 */
function HowItWorks() {
  const [isOpen, setOpen] = useState(false);
  return (
    <View style={styles.help}>
      <ShowMoreButton isOpen={isOpen} onPress={() => setOpen(!isOpen)}>
        {t('How does this work?')}
      </ShowMoreButton>
      {isOpen ? <Text as="note">{HELP.map((text) => t(text)).join('\n\n')}</Text> : null}
    </View>
  );
}

/**
 * The summary has no gap of its own; the next style sets the personality apart from the
 * description above it.
 */
const styles = StyleSheet.create({
  help: { gap: space.m },
  summary: {
    padding: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  next: { marginTop: space.m },
});
