/*
 * Sheet where the user enters keywords, adjusts the prompt and has the model write one text.
 * Everything typed goes into the creator, so it is still there when the sheet is opened again.
 * Generation writes into the same data field that the step's field on the screen shows, and a
 * successful run closes the sheet.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../../design/Text.tsx';
import { space } from '../../../../design/theme.ts';
import { KeywordsField } from '../../../components/controls/KeywordsField.tsx';
import { PromptTemplate } from '../../../components/controls/PromptTemplate.tsx';
import { WriteButton } from '../../../components/controls/WriteButton.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { type CharacterCreator, formatPrompt } from '../../../services/characters/creator/CharacterCreator.ts';
import { CREATOR_STEPS, type CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';
import { STEP_TEXTS } from './stepTexts.ts';

interface Props {
  creator: CharacterCreator;
  step: CreatorStep;
  onClose: () => void;
}

/** Generates a text from keywords. Closing the sheet stops the model. */
export function StepSheet({ creator, step, onClose }: Props) {
  // The whole state is taken, not a part, because formatPrompt builds the preview from it. The
  // preview thus follows changes to the keywords and the template.
  const state = useStore(creator.state);
  const { data, isBusy, isWriting, engine } = state;
  // These three are names of data fields: the result, the user's keywords, and the text that must
  // exist first.
  const { text, keywords, needs } = CREATOR_STEPS[step];
  const texts = STEP_TEXTS[step];
  // An empty string counts as missing too. The write button is then disabled and, unless the
  // creator is busy, a warning says what to do first.
  const isMissing = !data[needs];
  // Closes only on a truthy result; otherwise the sheet stays open with the keywords and the
  // template ready for another try.
  const generate = async () => {
    if (await creator.generate(step)) onClose();
  };
  return (
    <Panel
      title={t(texts.title)}
      onClose={() => {
        // Stop comes before closing, since the creator lives on in the screen and would otherwise
        // keep writing with no stop button in view.
        creator.stop();
        onClose();
      }}
      actions={
        <WriteButton
          before={data[text]}
          isWriting={isWriting}
          busy={isBusy}
          disabled={isMissing || !engine}
          onStop={() => creator.stop()}
          onWrite={() => void generate()}
        >
          {t(texts.button)}
        </WriteButton>
      }
    >
      <View style={styles.parts}>
        <KeywordsField
          label={t(texts.keywords)}
          hint={t(texts.explanation)}
          value={data[keywords]}
          onChangeText={(typed) => creator.change({ [keywords]: typed })}
          onDice={() => creator.randomizeKeywords(step)}
        />
        <PromptTemplate
          of={creator}
          template={state.templates[step]}
          onChangeText={(typed) => creator.changeTemplate(step, typed)}
          preview={formatPrompt(state, step)}
        />
        {isMissing && !isBusy ? <Hint tone="warning">{t(texts.missing)}</Hint> : null}
        {data[text] ? (
          <Text as="note" aria-live="off">
            {data[text]}
          </Text>
        ) : null}
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({ parts: { gap: space.l } });
