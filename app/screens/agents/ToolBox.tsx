/*
 * Lets the user edit one tool of an agent. The entry found by toolId supplies the icon, name and
 * description, while the agent's own copy supplies the switch and the parameter values. Nothing is
 * stored here: each edit goes up through onChange and comes back as a new tool prop.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import { KEY_HINT } from '../../services/agents/templates/modelHubTools.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';
import { findToolById } from '../../services/agents/tools/TOOLS.ts';
import { textOf } from '../../services/agents/tools/textOf.ts';
import { snakeCaseToDisplay } from '../../services/utils/text.ts';
import { PartBox, partStyles } from './PartBox.tsx';

const NOTE =
  'Turning this on will allow the LLM to generate the inputs to this tool. Otherwise the inputs below will be sent verbatim.';

/** Parameters that are hidden like passwords. */
const SECRETS = ['bearer_token'];

interface Props {
  tool: ITool;
  /**
   * Gets only the fields that changed, but parameters always come as a complete object, so a
   * shallow merge is enough to apply them.
   */
  onChange: (changes: Partial<ITool>) => void;
  onRemove: () => void;
}

/** One of an agent's tools, with an arrow to the next. */
export function ToolBox({ tool, onChange, onRemove }: Props) {
  // An id without an entry gives undefined. The box then reads "Unknown Tool" and has no
  // description, yet its parameters can still be edited and the tool removed.
  const entry = findToolById(tool.toolId);
  return (
    <View>
      <PartBox
        lead={<AppIcon source={entry?.icon} size={36} />}
        name={t(entry?.name ?? 'Unknown Tool')}
        onRemove={onRemove}
      >
        {entry ? <Text as="note">{t(entry.description)}</Text> : null}
        <SwitchRow
          label={t('LLM Tool Call')}
          text={t(NOTE)}
          value={tool.ai_decides_input}
          onValueChange={(ai_decides_input) => onChange({ ai_decides_input })}
        />
        {Object.entries(tool.parameters).map(([key, value]) => {
          // Secret fields have to be single-line, because React Native does not hide the text of a
          // multiline input.
          const isSecret = SECRETS.includes(key);
          // A value equal to KEY_HINT counts as not filled in: the field is empty and the hint
          // becomes its placeholder. Typing stores a string under this key and copies the rest, so
          // changing b to "3" in { a: 1, b: 2 } sends { a: 1, b: "3" }.
          return (
            <Field
              key={key}
              label={`${t(snakeCaseToDisplay(key))}:`}
              multiline={!isSecret}
              secureTextEntry={isSecret}
              autoComplete="off"
              value={value === KEY_HINT ? '' : textOf(value)}
              placeholder={value === KEY_HINT ? t(KEY_HINT) : undefined}
              onChangeText={(text) => onChange({ parameters: { ...tool.parameters, [key]: text } })}
              style={[partStyles.code, partStyles.area]}
            />
          );
        })}
      </PartBox>
      <View style={styles.arrow}>
        <View style={styles.line} />
        <Icon name="ph:caret-down-bold" size={14} color={colour.primary} />
      </View>
    </View>
  );
}

/**
 * The caret is pulled 5 up over the end of the line so that the two join. Together they take 18 -
 * 5 + 14 = 27 of the height of 32.
 */
const styles = StyleSheet.create({
  arrow: { alignItems: 'center', height: 32 },
  line: { width: 2, height: 18, marginBottom: -5, backgroundColor: colour.primary },
});
