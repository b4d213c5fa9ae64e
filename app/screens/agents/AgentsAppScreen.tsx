/*
 * Brings together the list of agents, the editor, the test run and the overview of tools. Three
 * long-lived objects carry the state, and the screen only subscribes to them and passes presses
 * on. An agent goes from the list to the editor or the test, and an edited one returns to the list
 * through the callback given to the editor. Each panel is mounted for as long as its object holds
 * an agent, so closing one means clearing that state. The list is loaded on mount, and a spinner
 * stands in until then.
 */
import { useEffect, useState } from 'react';
import { AccessibilityInfo, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shine, space } from '../../../design/theme.ts';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import type { AgentData } from '../../services/agents/AgentData.ts';
import { AgentEditor } from '../../services/agents/manage/AgentEditor.ts';
import { AgentList, findAgents } from '../../services/agents/manage/AgentList.ts';
import { AgentTest } from '../../services/agents/manage/AgentTest.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';
import { AgentEditorPanel } from './AgentEditorPanel.tsx';
import { AgentTestPanel } from './AgentTestPanel.tsx';
import { AgentTile } from './AgentTile.tsx';
import { ToolDetailModal } from './ToolDetailModal.tsx';
import { ToolGrid } from './ToolGrid.tsx';

/** The list of agents, and a list of all tools. */
export default function AgentsAppScreen({ navigation }: ScreenProps<'AgentsAppScreen'>) {
  // All three are made in one initialiser because the editor needs the list: its callback puts a
  // changed agent into that same instance. Built on each render, they would lose the loaded agents
  // and any open draft.
  const [{ list, editor, test }] = useState(() => {
    const list = new AgentList();
    return { list, editor: new AgentEditor((agent) => list.replace(agent)), test: new AgentTest() };
  });
  // The hint about having no agents looks at the full list and not at the search result. With
  // three agents and a search that fits none of them, it stays hidden, because agents do exist.
  const { agents, search, hasLoaded } = useStore(list.state);
  const edited = useStore(editor.state, (state) => state.edited);
  const tested = useStore(test.state, (state) => state.agent);
  // The setter is passed to the grid as it is. That works as long as a tool is an object: React
  // would call a function as an updater instead of storing it.
  const [tool, setTool] = useState<ITool>();
  // The three objects never change, so this runs once per mount. The cleanup leaves both editor
  // and test, because the user can go back while a panel is still open and its own closing call
  // would then not happen. React does not wait for the promise of the editor.
  useEffect(() => {
    void list.load();
    return () => {
      void editor.leave();
      test.leave();
    };
  }, [list, editor, test]);

  const duplicate = async (agent: AgentData) => {
    const name = await list.duplicateAgent(agent);
    // The new tile appears silently, so its name is read out to users of a screen reader. If no
    // name comes back, nothing is announced.
    if (name) AccessibilityInfo.announceForAccessibility(name);
  };

  // The key of a tile joins the id with its position, so two agents that share an id still get
  // different keys, such as "x 0" and "x 1". A search shifts positions and so remounts tiles,
  // which loses nothing because a tile keeps no state.
  return (
    <Screen picture="apps/agents/thumbnail.jpg" focus="0%" cover={0.85}>
      <Header
        title={t('Agents')}
        text={t('Create and configure agents to automate tasks')}
        onBack={navigation.goBack}
      />
      {hasLoaded ? (
        <Body>
          <View style={{ gap: space.m }}>
            <Help>
              {t(
                'An agent waits for its triggers: words, dates or wishes in a chat. Then it runs its tools one after the other, and your character answers with what they found. Switched on, it helps in every chat with the assistant; other characters use the agents that you give them in their editor. "Test" shows what an agent does with a sentence of yours.',
              )}
            </Help>
            <Press onPress={() => void list.handleAddAgent()} style={styles.add}>
              <Text as="label" style={styles.blue}>
                {t('+ Add New Agent')}
              </Text>
            </Press>
            <Text as="note" style={styles.centred}>
              {t('From an agent file (.json). To write your own, duplicate one below.')}
            </Text>
            <SearchField
              value={search}
              placeholder={t('Search Agents')}
              onChangeText={(search) => list.state.setState({ search })}
            />
            {!agents.length ? <Hint>{t('You have no agents yet.')}</Hint> : null}
            {findAgents(agents, search).map((agent, index) => (
              <AgentTile
                key={`${agent.id} ${index}`}
                agent={agent}
                onToggle={() => void list.toggleAgent(agent.id)}
                onEdit={() => void editor.handleEditAgent(agent)}
                onTest={() => test.showTestAgentModal(agent)}
                onShare={() => void list.shareAgent(agent)}
                onDuplicate={() => void duplicate(agent)}
                onDelete={() => void list.deleteAgent(agent.id)}
              />
            ))}
          </View>
          <Section title={t('Available Tools')} gap={space.xs}>
            <Text as="note">{t('These tools are available for all agents')}</Text>
            <View style={{ paddingTop: space.l }}>
              <ToolGrid onChoose={setTool} />
            </View>
          </Section>
        </Body>
      ) : (
        <Spinner fills />
      )}
      {edited ? <AgentEditorPanel editor={editor} edited={edited} /> : null}
      {tested ? <AgentTestPanel test={test} agent={tested} navigation={navigation} /> : null}
      {tool ? <ToolDetailModal tool={tool} onClose={() => setTool(undefined)} /> : null}
    </Screen>
  );
}

const styles = StyleSheet.create({
  add: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 52,
    borderRadius: radius.l,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: shine(0.22),
    backgroundColor: colour.thinGlass,
  },
  blue: { color: colour.primary },
  centred: { textAlign: 'center' },
});
