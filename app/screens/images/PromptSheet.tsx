/*
 * Shows a form over the state of a PromptWriter and runs it to turn keywords into a picture
 * prompt. The inputs are read from the writer's store and each edit goes back there, so the sheet
 * holds no draft of its own. The prompt itself is read from the studio's store, which the screen
 * behind the sheet uses too. Once generatePrompt reports success, the sheet asks its owner to
 * close it.
 */
import { useEffect, useRef } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { KeywordsField } from '../../components/controls/KeywordsField.tsx';
import { PromptTemplate } from '../../components/controls/PromptTemplate.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { WriteButton } from '../../components/controls/WriteButton.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import { formatGenPromptPreview, type PromptWriter } from '../../services/imagegen/prompts/PromptWriter.ts';
import { studio } from '../../services/imagegen/studio/PictureStudio.ts';

interface Props {
  /**
   * Created by the owner and only stopped here, so it outlives the sheet.
   */
  writer: PromptWriter;
  onClose: () => void;
}

/** Generates an image prompt from keywords. Closing the sheet stops the chat model, but not a running picture. */
export function PromptSheet({ writer, onClose }: Props) {
  // The whole state is taken, not a slice, because the preview below is formatted from it.
  const state = useStore(writer.state);
  const { keywords, isCharacterFocused, characterName, engine, template, isWriting } = state;
  const { prompt, isBusy } = useStore(studio.state);
  const scroller = useRef<ScrollView>(null);
  // Follows the prompt as it grows: each change while the studio is busy jumps to the end, where
  // the prompt is shown. An empty prompt or an idle studio leaves the scroll position alone.
  useEffect(() => {
    if (isBusy && prompt) scroller.current?.scrollToEnd({ animated: false });
  }, [isBusy, prompt]);
  // A falsy result leaves the sheet open for another try.
  const generate = async () => {
    if (await writer.generatePrompt()) onClose();
  };
  return (
    <Panel
      title={t('Generate Image Prompt')}
      scroller={scroller}
      onClose={() => {
        // Stops the writer before the owner removes the sheet. The stop button makes the same call
        // but leaves the sheet open.
        writer.stop();
        onClose();
      }}
      actions={
        <WriteButton
          before={studio.hasOwnPrompt() ? prompt : ''}
          isWriting={isWriting}
          busy={isBusy}
          disabled={!engine}
          onStop={() => writer.stop()}
          onWrite={() => void generate()}
        >
          {t('Generate Image Prompt')}
        </WriteButton>
      }
    >
      <View style={styles.parts}>
        <KeywordsField
          label={t('Generate Prompt Keywords')}
          value={keywords}
          onChangeText={(text) => writer.state.setState({ keywords: text })}
          onDice={() => writer.randomisePromptKeywords()}
        />
        <SwitchRow
          label={t('Character Focused')}
          value={isCharacterFocused}
          onValueChange={(isOn) => writer.focusOnCharacter(isOn)}
        />
        {isCharacterFocused ? (
          <Field
            placeholder={t('Character name')}
            value={characterName}
            onChangeText={(name) => writer.state.setState({ characterName: name })}
          />
        ) : null}
        <Hint>
          {t(
            'Generate an image prompt with the keywords above. Turning "character focused" ON will steer the prompt to describing a person/character rather than a scene. Give your character a name to better steer the LLM.',
          )}
        </Hint>
        <PromptTemplate
          of={writer}
          template={template}
          onChangeText={(text) => writer.state.setState({ template: text })}
          preview={formatGenPromptPreview(state)}
        />
        {prompt ? <Text as="note">{prompt}</Text> : null}
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({ parts: { gap: space.l } });
