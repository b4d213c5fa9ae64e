/*
 * Lets the user run one agent on a sentence and watch the outcome. The test object owns the run
 * and its store holds everything shown: the input and switches are written straight into it,
 * Execute starts the run, and the reports of the tools, the interim results and the final result
 * are drawn as they arrive in the store. The panel follows them by scrolling to the end. It keeps
 * no state of its own, so what it shows depends on the test object alone.
 */
import { useEffect, useRef } from 'react';
import { type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, fonts, radius, space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { ResultCard } from '../../components/message/ResultCard.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import type { AgentData } from '../../services/agents/AgentData.ts';
import type { AgentTest } from '../../services/agents/manage/AgentTest.ts';
import { agentTexts } from '../../services/agents/templates/agentTexts.ts';
import type { ToolStatus } from '../../services/chat/session/ChatSessionState.ts';
import type { LinkNavigation } from '../../services/links/LinkService.ts';
import { truncate } from '../../services/utils/text.ts';

/**
 * The agent serves only the title here. Execute passes no argument, so the run uses the agent that
 * the test object itself holds, and the caller must hand over the same one or the title names the
 * wrong agent.
 */
interface Props {
  test: AgentTest;
  agent: AgentData;
  navigation: LinkNavigation;
}

/**
 * Length to which the last report of a tool is cut while its row is collapsed.
 */
const SHORT = 40;

/** Runs one agent with a test sentence. */
export function AgentTestPanel({ test, agent, navigation }: Props) {
  // The whole state is taken without a selector, because nearly all of it is drawn. The price is a
  // render of the panel for each keystroke in the input and each report of a tool.
  const { input, isOutput, isRunning, status, tools, viewAll, interimResults, result } = useStore(test.state);
  const scroller = useRef<ScrollView>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the end for each report
  useEffect(() => {
    // Without a status there is nothing to follow, so a freshly opened panel stays at the top with
    // the input in view. The other dependencies are compared by identity, so the view moves only
    // if the store gets new objects for them rather than changed old ones.
    if (status) scroller.current?.scrollToEnd({ animated: true });
  }, [status, tools, interimResults, result]);
  return (
    <Panel
      scroller={scroller}
      title={`${t('Test Agent - ')}${agentTexts(agent).name}`}
      onClose={test.close}
      actions={
        <>
          <Button share kind="quiet" onPress={test.close}>
            {t('Cancel')}
          </Button>
          <Button share busy={isRunning} onPress={() => void test.executeTestAgent()}>
            {t('Execute')}
          </Button>
        </>
      }
    >
      <View style={styles.form}>
        <Field
          multiline
          label={t('Input')}
          value={input}
          placeholder={t('Input to the agent')}
          onChangeText={(input) => test.state.setState({ input })}
        />
        <SwitchRow
          label={t('Test As Output:')}
          value={isOutput}
          onValueChange={(isOutput) => test.state.setState({ isOutput })}
        />
        {Object.entries(tools).map(([name, tool]) => (
          <ToolRow
            key={name}
            tool={tool}
            viewAll={viewAll}
            onViewAll={() => test.state.setState({ viewAll: !viewAll })}
          />
        ))}
        {interimResults.length ? (
          <View style={styles.part}>
            <Text as="strong">{t('Interim Results:')}</Text>
            <HorizontalScroller contentContainerStyle={styles.cards}>
              {interimResults.map((item, index) => (
                <ResultCard key={index} {...item} onOpen={(link) => void test.openAgentLink(link, navigation)} />
              ))}
            </HorizontalScroller>
          </View>
        ) : null}
        {status ? (
          <Text as="note" role="status">
            {t(status)}
          </Text>
        ) : null}
        {result ? (
          <>
            <Outcome label={t('Output:')} text={String(result.output || t('[pass through]'))} />
            <Outcome label={t('Structured Output:')} text={result.grammar || t('N/A')} />
          </>
        ) : null}
      </View>
    </Panel>
  );
}

/**
 * The flag comes from the shared store and not from the row. With three tools on screen, a press
 * on "View all" in one of them therefore unfolds all three.
 */
interface ToolRowProps {
  tool: ToolStatus;
  viewAll: boolean;
  onViewAll: () => void;
}

/**
 * Collapsed, a row shows only its newest report. After the reports "a", "b" and "c" it reads "c";
 * unfolded, it shows all three in order with a dashed line between them. A tool that has not
 * reported yet gives an empty text instead of undefined, and the link appears from the second
 * report on, when there is something more to unfold.
 */
function ToolRow({ tool: { name, icon, statuses }, viewAll, onViewAll }: ToolRowProps) {
  return (
    <View style={styles.tool}>
      <AppImage source={icon} style={styles.icon} />
      <View style={styles.words}>
        <Text as="strong">{t(name)}</Text>
        <Text as="note">{viewAll ? statuses.join('\n----------\n') : truncate(statuses.at(-1) ?? '', SHORT)}</Text>
        {statuses.length > 1 ? (
          <Press role="link" onPress={onViewAll} style={styles.link}>
            <Text as="strong" style={styles.blue}>
              {viewAll ? t('View less') : t('View all')}
            </Text>
          </Press>
        ) : null}
      </View>
    </View>
  );
}

/**
 * Expects text that is ready to show. The caller replaces an empty output or grammar with a
 * fallback first and turns the output into a string, so this part never has to deal with a missing
 * value. The text can be selected, so a result can be copied out.
 */
const Outcome = ({ label, text }: { label: string; text: string }) => (
  <View style={styles.part}>
    <Text as="strong">{label}</Text>
    <Text as="note" selectable style={styles.code}>
      {text}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  form: { gap: space.l },
  part: { gap: space.s },
  cards: { gap: space.s },
  tool: {
    flexDirection: 'row',
    gap: space.m,
    padding: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
  icon: { width: 36, height: 36, borderRadius: 10, backgroundColor: 'transparent' },
  words: { flex: 1, gap: 2 },
  link: { alignSelf: 'flex-start', minHeight: 32, justifyContent: 'center' },
  blue: { color: colour.primary },
  code: { fontFamily: fonts.mono, padding: space.m, borderRadius: radius.m, backgroundColor: colour.field },
});
