/*
 * Provides the two text inputs of the scene editor, for its name and its description. Values and
 * error texts are read from the editor's store, and each change goes to a validating method of the
 * editor instead of local state. The description can also open a sheet that works on the same
 * editor.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { Field } from '../../components/controls/Field.tsx';
import { GeneratedTextField } from '../../components/controls/GeneratedTextField.tsx';
import { t } from '../../i18n/translation.ts';
import type { SceneEditor } from '../../services/roleplay/SceneEditor.ts';
import { ScenarioSheet } from './ScenarioSheet.tsx';

interface Props {
  editor: SceneEditor;
}

/**
 * The whole sentence is passed to t, so changing a word here also changes what is looked up there.
 */
const DESCRIPTION =
  'Describe your scene here, give background on events, settings, motivations etc. For best results, mention the names of the characters and what they are doing when the scene starts.';

export function SceneName({ editor }: Props) {
  const { name, nameError } = useStore(editor.state);
  return (
    <Field
      placeholder={t('Scene Name')}
      value={name}
      error={nameError}
      onChangeText={(text) => editor.validateSceneName(text)}
      style={styles.name}
    />
  );
}

/** The text can be generated and summarised. */
export function SceneDescription({ editor }: Props) {
  const { description, descriptionError } = useStore(editor.state);
  // The sheet is mounted only while this is true, so its own state starts afresh at each opening.
  const [isWriting, setWriting] = useState(false);
  return (
    <>
      <GeneratedTextField
        placeholder={t(DESCRIPTION)}
        value={description}
        error={descriptionError}
        onChangeText={(text) => editor.validateSceneDesc(text)}
        style={styles.description}
        writeLabel={t('Generate Scenario')}
        onWrite={() => setWriting(true)}
      />
      {isWriting ? <ScenarioSheet editor={editor} onClose={() => setWriting(false)} /> : null}
    </>
  );
}

const styles = StyleSheet.create({
  name: { fontWeight: '700' },
  description: { minHeight: 120 },
});
