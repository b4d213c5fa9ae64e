/*
 * Renders the settings for summarising and recalling memories, and passes each change straight to
 * the MemorySettings object. Switches and pickers show what its stores contain, so a control
 * changes its look only after the settings have accepted the new value. The two number fields get
 * the settings object itself as their form and find their value by name.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { FormNumber } from '../../components/controls/FormNumber.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { MemorySettings } from '../../services/memory/browser/MemorySettings.ts';
import { getFilenameFromPath } from '../../services/utils/paths.ts';

const OWN_MODEL =
  'Veyra can use the same LLM model you chat with for conversation summaries. This will take significantly longer to process, but may produce higher quality memories.';
const LAST_MEMORY = 'Whether to inject the latest memory into your character prompts when starting a new chat.';
const MAXIMUM_INJECTIONS =
  'Configure the maximum number of memories to inject per message. More may increase the amount of relevant information, however may cause more hallucinations.';
const MINIMUM_SCORE =
  'Configure the minimum threshold score for a memory to be injected into the prompt. Scores range from 0 to 1, where 1 is the most strict.';

/** The model for summaries, and the settings for recalling memories. */
export function RecallSettings({ settings }: { settings: MemorySettings }) {
  // The selector narrows the subscription to `values`. There is no separate flag for the first
  // switch: a present `llm` means on and also reveals the pickers, while an unset one means off
  // and hides them.
  const { llm, recallsLastMemory } = useStore(settings.state, ({ values }) => values);
  return (
    <Section title={t('Settings')}>
      <Group>
        <View>
          <SwitchRow
            label={t('Use LLM for Summaries & Knowledge Graph Construction')}
            value={Boolean(llm)}
            onValueChange={(isOn) => void settings.toggleLLMSettings(isOn)}
          />
          {llm ? <OwnModel settings={settings} /> : null}
          <Help>{t(OWN_MODEL)}</Help>
        </View>
        <View>
          <SwitchRow
            label={t('Recall last memory when starting a new chat')}
            value={recallsLastMemory}
            onValueChange={(isOn) => void settings.toggleInjectLastMemory(isOn)}
          />
          <Help>{t(LAST_MEMORY)}</Help>
        </View>
        <FormNumber
          form={settings}
          name="maxInjections"
          label={t('Max Number of Memory Injections')}
          help={t(MAXIMUM_INJECTIONS)}
        />
        <FormNumber form={settings} name="minScore" label={t('Minimum Memory Score')} help={t(MINIMUM_SCORE)} />
      </Group>
    </Section>
  );
}

/** Selects the model and its prompt format. */
function OwnModel({ settings }: { settings: MemorySettings }) {
  // The parent renders this component only while `llm` is set, but the type still allows it to be
  // missing, hence the optional access below.
  const { llm } = useStore(settings.state, ({ values }) => values);
  // The choices live in a store apart from the chosen values, so a changed list of models or
  // formats renders the pickers again without a change of settings.
  const { models, formats } = useStore(settings.available);
  // A model is identified by its path, and only the file name is displayed. A prompt format is
  // identified by its position in `formats`, so its index is meaningful only together with the
  // current order of that list. A nameless format at index 2 is labelled 'Unnamed Prompt #2', as
  // counting starts at 0. `formatIndex` is read from the settings without a subscription of its
  // own and is picked up whenever this component renders.
  return (
    <View style={styles.pickers}>
      <Text as="small">{t('Summarising Model')}</Text>
      <DropDown
        label={t('Summarising Model')}
        options={models.map(({ path }) => ({ value: path, label: getFilenameFromPath(path) }))}
        value={llm?.baseModelPath}
        onChange={(path) => void settings.selectLTMLLMModelPath(path)}
      />
      <Text as="small">{t('Summarising Model Prompt')}</Text>
      <DropDown
        label={t('Summarising Model Prompt')}
        options={formats.map(({ name }, i) => ({ value: i, label: name || `${t('Unnamed Prompt #')}${i}` }))}
        value={settings.formatIndex}
        onChange={(index) => void settings.selectLTMLLMPromptIndex(index)}
      />
    </View>
  );
}

const styles = StyleSheet.create({ pickers: { gap: space.s, paddingBottom: space.m } });
