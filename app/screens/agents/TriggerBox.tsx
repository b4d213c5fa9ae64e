/*
 * Edits one trigger of an agent inside a PartBox. TriggerSettings chooses the inputs by the
 * trigger's type, and the choice of exclusivity follows for every type. Inputs report only the
 * field they edit through onChange, while exclusivity has its own callback because it sits on the
 * trigger itself and not in its data. The option lists are built once, when the module loads.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Choices } from '../../components/controls/Choices.tsx';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { Field } from '../../components/controls/Field.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { t } from '../../i18n/translation.ts';
import { getIntentName, INTENT } from '../../services/agents/intents/INTENT.ts';
import {
  type AgentTrigger,
  type AgentTriggerData,
  AgentTriggerType,
  type Exclusivity,
  getTriggerIcon,
  getTriggerName,
} from '../../services/agents/triggers/AgentTrigger.ts';
import { PartBox, partStyles } from './PartBox.tsx';
import { TOOLS_BY_NAME } from './ToolGrid.tsx';

interface Props {
  trigger: AgentTrigger;
  /** Name of the server's tool, if the model knows another tool by it. */
  takenName: string | undefined;
  /**
   * Carries only the edited field, such as { regex: "a+" }. A regex trigger has two fields, so the
   * receiver has to merge the change into the existing data; replacing the data would lose the
   * other field.
   */
  onChange: (changes: AgentTriggerData) => void;
  onExclusivity: (exclusivity: Exclusivity) => void;
  onRemove: () => void;
}

const INTENTS = INTENT.map((value) => ({ value, label: getIntentName(value) }));
/**
 * The id is what gets stored in the trigger, so the name shown can change without breaking saved
 * triggers. The order is that of the tool grid.
 */
const TOOL_OPTIONS = TOOLS_BY_NAME.map(({ toolId, name }) => ({ value: toolId, label: name }));
/**
 * `as const` keeps the three words as literal types. Without it they would widen to string and no
 * longer fit Exclusivity in the onChange of Choices.
 */
const EXCLUSIVITIES = (['AND', 'OR', 'NOT'] as const).map((value) => ({ value, label: value }));

/** One of an agent's triggers. */
export function TriggerBox({ trigger, takenName, onChange, onExclusivity, onRemove }: Props) {
  // Exclusivity may be missing or empty; it is then passed to Choices as null, which matches none
  // of the three options.
  const { type, exclusivity } = trigger;
  return (
    <PartBox lead={<Icon name={getTriggerIcon(type)} />} name={t(getTriggerName(type))} onRemove={onRemove}>
      <TriggerSettings trigger={trigger} takenName={takenName} onChange={onChange} />
      <View style={styles.exclusivity}>
        <Text as="strong">{t('Exclusivity:')}</Text>
        <View style={styles.grow}>
          <Choices
            label={t('Exclusivity:')}
            options={EXCLUSIVITIES}
            value={exclusivity || null}
            onChange={onExclusivity}
          />
        </View>
      </View>
    </PartBox>
  );
}

/**
 * The default covers a trigger that has no data yet: each field then reads as undefined and the
 * inputs start without a value. It applies to undefined only, not to null.
 */
function TriggerSettings({
  trigger: { type, data = {} },
  takenName,
  onChange,
}: Pick<Props, 'trigger' | 'takenName' | 'onChange'>): ReactNode {
  switch (type) {
    case AgentTriggerType.ON_INTENT:
      return (
        <Labelled label={t('Intent:')}>
          <DropDown
            label={t('Intent:')}
            options={INTENTS}
            value={data.intent}
            onChange={(intent) => onChange({ intent })}
          />
        </Labelled>
      );
    // The pattern and the switch are sent separately. Boolean turns a trigger_on_output that was
    // never set into false, so the switch always gets a definite value.
    case AgentTriggerType.ON_REGEX:
      return (
        <>
          <Field
            label={t('Regex:')}
            value={data.regex}
            placeholder={t('Regex to trigger this agent')}
            onChangeText={(regex) => onChange({ regex })}
            style={partStyles.code}
          />
          <SwitchRow
            label={t('Trigger On Output:')}
            value={Boolean(data.trigger_on_output)}
            onValueChange={(trigger_on_output) => onChange({ trigger_on_output })}
          />
        </>
      );
    case AgentTriggerType.ON_PHRASE:
      return (
        <Field
          label={t('Phrase:')}
          value={data.phrase}
          placeholder={t('Phrase to trigger this agent')}
          onChangeText={(phrase) => onChange({ phrase })}
          style={partStyles.code}
        />
      );
    // A taken name shows an error under the JSON but does not hold back the edit, which still goes
    // to onChange. With takenName "search" the message names search; with undefined there is no
    // error.
    case AgentTriggerType.ON_MCP_TOOL:
      return (
        <Field
          multiline
          label={t('Tool JSON:')}
          value={data.tool_json}
          placeholder={t('Tool json as specified by your MCP Server')}
          error={takenName && t('Another tool is already called {{name}}.', { name: takenName })}
          onChangeText={(tool_json) => onChange({ tool_json })}
          style={[partStyles.code, partStyles.area]}
        />
      );
    // Stores the chosen tool's id under tool_id, not the tool or its parameters.
    case AgentTriggerType.ON_VEYRA_TOOL:
      return (
        <Labelled label={t('Veyra Tool:')}>
          <DropDown
            label={t('Veyra Tool:')}
            options={TOOL_OPTIONS}
            value={data.tool_id}
            onChange={(tool_id) => onChange({ tool_id })}
          />
        </Labelled>
      );
    // Types without settings end up here, and their box shows just the name and the exclusivity. A
    // new type that needs input must get its own case above.
    default:
      return null;
  }
}

/**
 * Puts a visible heading over a drop-down. Callers pass the same text to the drop-down as well,
 * whereas Field is given its label directly.
 */
const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.labelled}>
    <Text as="strong">{label}</Text>
    {children}
  </View>
);

/**
 * The choices fill the rest of the line after their heading and wrap below it when there is no
 * room. The maximum width keeps them from growing past the box.
 */
const styles = StyleSheet.create({
  labelled: { gap: space.s },
  exclusivity: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.m, rowGap: space.s },
  grow: { flexGrow: 1, maxWidth: '100%' },
});
