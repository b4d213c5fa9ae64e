/*
 * A panel that lets the language model write the scene's description from keywords and the
 * characters. Two stores meet here: the writer's holds the keywords, the template and whether it
 * is writing, and the editor's holds the scene. The fields write straight into the writer's store,
 * and the button, the prompt preview and the hint are derived from both on each render.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { KeywordsField } from '../../components/controls/KeywordsField.tsx';
import { PromptTemplate } from '../../components/controls/PromptTemplate.tsx';
import { WriteButton } from '../../components/controls/WriteButton.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import { canGenerateScenario, formatScenarioPrompt } from '../../services/roleplay/ScenarioWriter.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';

interface Props {
  editor: SceneEditor;
  onClose: () => void;
}

/**
 * Both texts are translation keys, passed through t() when shown.
 */
const KEYWORDS = 'Your LLM will use these keywords + the characters to generate a roleplay scenario for you.';
const TOO_FEW = 'Add at least 2 characters to automatically generate a scenario.';

/** Generates a description from keywords. Closing the sheet stops the model. */
export function ScenarioSheet({ editor, onClose }: Props) {
  const { writer } = editor;
  // Keywords and template live in the writer and not in component state, so unmounting the panel
  // does not by itself discard them.
  const wish = useStore(writer.state);
  const scene = useStore(editor.state);
  // Decides both whether the button is enabled and whether the hint about too few characters
  // appears. The hint is also held back while the scene is busy.
  const canGenerate = canGenerateScenario(scene);
  // Closes the panel only after a truthy result; otherwise it stays open, with the keywords at
  // hand for another attempt. This path calls onClose directly, without stopping the writer, which
  // has finished by then.
  const generate = async () => {
    if (await writer.generateScenario()) onClose();
  };
  return (
    <Panel
      title={t('Generate Scenario')}
      onClose={() => {
        // Stopping comes first, so that no generation is left running without a panel that offers
        // to stop it.
        writer.stop();
        onClose();
      }}
      actions={
        <WriteButton
          before={scene.description}
          isWriting={wish.isWriting}
          busy={scene.isBusy}
          disabled={!canGenerate}
          onStop={() => writer.stop()}
          onWrite={() => void generate()}
        >
          {t('Generate Scenario')}
        </WriteButton>
      }
    >
      <View style={styles.parts}>
        <KeywordsField
          label={t('Roleplay Scenario')}
          hint={t(KEYWORDS)}
          value={wish.keywords}
          onChangeText={(keywords) => writer.state.setState({ keywords })}
          onDice={() => writer.randomizeCharScenario()}
        />
        <PromptTemplate
          of={writer}
          template={wish.template}
          onChangeText={(template) => writer.state.setState({ template })}
          preview={formatScenarioPrompt(wish, scene)}
        />
        {canGenerate || scene.isBusy ? null : <Hint tone="warning">{t(TOO_FEW)}</Hint>}
        {scene.description ? (
          <Text as="note" aria-live="off">
            {scene.description}
          </Text>
        ) : null}
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({ parts: { gap: space.l } });
