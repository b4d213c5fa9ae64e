/*
 * Draws the form for one agent while it is being edited. The fields are controlled: a keystroke
 * sends a partial change to the editor, and the new text comes back through the edited prop, so no
 * draft lives in this component. The trigger and tool lists get the same editor and work on the
 * same draft. Closing, cancelling and saving are three separate calls on the editor, which decides
 * what becomes of the draft.
 */
import { useEffect, useRef } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import type { AgentData } from '../../services/agents/AgentData.ts';
import type { AgentEditor } from '../../services/agents/manage/AgentEditor.ts';
import { ToolList } from './ToolList.tsx';
import { TriggerList } from './TriggerList.tsx';

/**
 * Shown as the placeholder of the prompt field and never as its value, so an agent without a
 * prompt does not get this sentence saved as one.
 */
const SYSTEM_PROMPT =
  'Any system prompt that should be added if this agent is enabled. This is useful for setting up the context for the agent at the start instead of in the middle of the conversation.';

interface Props {
  editor: AgentEditor;
  edited: AgentData;
}

/** Edits an agent's triggers and tools. */
export function AgentEditorPanel({ editor, edited }: Props) {
  // Two narrow selectors instead of the whole state: this subscription does not render the panel
  // for changes elsewhere in the editor's store.
  const isSaving = useStore(editor.state, (state) => state.isSaving);
  const choosesTool = useStore(editor.state, (state) => state.showsTools);
  const scroller = useRef<ScrollView>(null);
  useEffect(() => {
    // Scrolls only when the tool choice opens, since the tool list is the last part of the form
    // and its choice could appear below the visible area. Closing it also runs the effect, but
    // leaves the position alone.
    if (choosesTool) scroller.current?.scrollToEnd({ animated: true });
  }, [choosesTool]);
  return (
    <Panel
      scroller={scroller}
      title={t('Edit Agent')}
      onClose={() => void editor.leave()}
      actions={
        <>
          <Button share kind="quiet" onPress={() => void editor.discard()}>
            {t('Cancel')}
          </Button>
          <Button share busy={isSaving} onPress={() => void editor.saveEditingAgent()}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <View style={styles.form}>
        <Field
          label={t('Name')}
          value={edited.name}
          placeholder={t('Agent name')}
          onChangeText={(name) => editor.change({ name })}
        />
        <Field
          multiline
          label={t('Description')}
          value={edited.description}
          placeholder={t('Agent description')}
          onChangeText={(description) => editor.change({ description })}
        />
        <Field
          multiline
          label={t('System Prompt')}
          value={edited.systemPrompt ?? ''}
          placeholder={t(SYSTEM_PROMPT)}
          onChangeText={(systemPrompt) => editor.change({ systemPrompt })}
        />
        <TriggerList editor={editor} triggers={edited.triggers} />
        <ToolList editor={editor} tools={edited.toolsData} />
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({ form: { gap: space.xl } });
