/*
 * Lists an agent's triggers and lets the user add one by picking its type. The triggers come in as
 * a prop; the editor's store holds whether the types are shown and which tool names are taken.
 * Each box reports its edits to the editor together with its index. If there are no triggers, a
 * hint says that the agent will not start.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';
import { takenNameOf } from '../../services/agents/calls/takenNames.ts';
import type { AgentEditor } from '../../services/agents/manage/AgentEditor.ts';
import {
  type AgentTrigger,
  AgentTriggerType,
  getTriggerIcon,
  getTriggerName,
} from '../../services/agents/triggers/AgentTrigger.ts';
import { TriggerBox } from './TriggerBox.tsx';

interface Props {
  editor: AgentEditor;
  /**
   * The position in this array is what changeTriggerData, changeExclusivity and removeTrigger
   * receive, so it must be in the editor's own order.
   */
  triggers: readonly AgentTrigger[];
}

/** The agent's triggers. */
export function TriggerList({ editor, triggers }: Props) {
  // Two selectors, each returning one stored value, let zustand compare by identity. A single
  // selector that built an object of both would return a new one each time and defeat that
  // comparison.
  const choosing = useStore(editor.state, (state) => state.showsTriggerTypes);
  const taken = useStore(editor.state, (state) => state.takenNames);
  // The pills come from the values of AgentTriggerType, so a new type appears without a change
  // here, though its icon, name and inputs are defined elsewhere. The button sets only
  // showsTriggerTypes; setState merges, so the rest of the editor's state is kept. takenNameOf is
  // worked out per trigger, so a clash is marked on the box that causes it.
  return (
    <View style={styles.part}>
      <View style={styles.head}>
        <Text as="heading" role="heading" aria-level={2} style={styles.grow}>
          {t('Triggers')}
        </Text>
        <IconButton
          icon={choosing ? 'ph:minus' : 'ph:plus'}
          label={t('Add Trigger')}
          aria-expanded={choosing}
          size={20}
          color={colour.primary}
          touchMargin={4}
          onPress={() => editor.state.setState({ showsTriggerTypes: !choosing })}
          style={styles.add}
        />
      </View>
      {choosing ? (
        <>
          <Text as="strong">{t('Select trigger type:')}</Text>
          <View style={styles.types}>
            {Object.values(AgentTriggerType).map((type) => (
              <FilterPill key={type} lead={getTriggerIcon(type)} onPress={() => editor.addTrigger(type)}>
                {t(getTriggerName(type))}
              </FilterPill>
            ))}
          </View>
        </>
      ) : null}
      {triggers.length ? null : (
        <Hint>{t('This agent will not be triggered, because it has no triggers configured.')}</Hint>
      )}
      {triggers.map((trigger, index) => (
        <TriggerBox
          key={index}
          trigger={trigger}
          takenName={takenNameOf(trigger, taken)}
          onChange={(changes) => editor.changeTriggerData(changes, index)}
          onExclusivity={(exclusivity) => editor.changeExclusivity(exclusivity, index)}
          onRemove={() => editor.removeTrigger(index)}
        />
      ))}
    </View>
  );
}

/**
 * The heading grows to fill the line, which pushes the add button to the right edge.
 */
const styles = StyleSheet.create({
  part: { gap: space.m },
  head: { flexDirection: 'row', alignItems: 'center' },
  grow: { flex: 1 },
  add: { width: 36, height: 36, backgroundColor: colour.tint },
  types: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
});
