/*
 * Panel listing the available agents, where each row attaches an agent to the character or
 * detaches it. A press changes the editor's state at once, so there is nothing to confirm and
 * closing discards nothing. The panel doesn't read its own flag: its parent has to mount it while
 * showAgentsDialog is set, and closing clears that flag.
 */
import { View } from 'react-native';
import { space } from '../../../../design/theme.ts';
import { DelayedRender } from '../../../components/layout/DelayedRender.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { agentTexts } from '../../../services/agents/templates/agentTexts.ts';
import { AttachRow } from './AttachRow.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

export function AgentsDialog() {
  const editor = useEditor();
  const agents = useEditorState((state) => state.availableAgents);
  // The ids of the attached agents. Unlike the list in Advanced, all available agents are shown
  // here, and these ids only decide which are ticked.
  const chosen = useEditorState((state) => state.agentIds);
  return (
    <Panel title={t('Available Agents')} onClose={() => editor.state.setState({ showAgentsDialog: false })}>
      <DelayedRender>
        <View style={{ gap: space.s }}>
          {agents.map((agent) => (
            <AttachRow
              key={agent.id}
              icon="ph:robot"
              name={agentTexts(agent).name}
              isAttached={chosen.includes(agent.id)}
              onPress={() => editor.toggleCharacterAgent(agent.id)}
            />
          ))}
        </View>
      </DelayedRender>
    </Panel>
  );
}
