/*
 * Lists an agent's tools as editable boxes and, on demand, a grid from which to add another. The
 * tools come in as a prop, whereas the open state of the grid lives in the editor's store. All
 * edits go to the editor, which is told the tool by its index.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { AgentEditor } from '../../services/agents/manage/AgentEditor.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';
import { ToolBox } from './ToolBox.tsx';
import { ToolGrid } from './ToolGrid.tsx';

interface Props {
  editor: AgentEditor;
  /**
   * Drawn without sorting or filtering, because the index here is the one that changeTool and
   * removeTool receive.
   */
  tools: readonly ITool[];
}

/** The agent's tools, in the order in which they run. */
export function ToolList({ editor, tools }: Props) {
  // Selecting one value means that other changes in the store do not render the list through this
  // subscription.
  const choosing = useStore(editor.state, (state) => state.showsTools);
  // The same tool may occur twice, so toolId would not do as a key. The index works because
  // ToolBox has no state of its own that could stay behind when a removal moves the later tools
  // up.
  return (
    <View style={{ gap: space.m }}>
      <Text as="heading" role="heading" aria-level={2}>
        {t('Tools Flow')}
      </Text>
      <View>
        {tools.map((tool, index) => (
          <ToolBox
            key={index}
            tool={tool}
            onChange={(changes) => editor.changeTool(changes, index)}
            onRemove={() => editor.removeTool(index)}
          />
        ))}
        <Button
          soft
          icon={choosing ? 'ph:minus' : 'ph:plus'}
          onPress={() => editor.state.setState({ showsTools: !choosing })}
        >
          {t('Add Tool')}
        </Button>
      </View>
      {choosing ? (
        <>
          <Text as="strong">{t('Select a tool:')}</Text>
          <ToolGrid onChoose={(tool) => editor.addTool(tool)} />
        </>
      ) : null}
    </View>
  );
}
