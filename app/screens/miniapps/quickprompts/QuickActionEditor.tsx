/*
 * Edits one quick prompt in a panel. The draft belongs to the shared prompts object and not to
 * this component: each field shows a value of the draft and sends its change back, and the new
 * draft then arrives as a prop. Save and Delete take no arguments, because they act on the draft
 * held there.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, roomForText, space } from '../../../../design/theme.ts';
import { CharacterChoice } from '../../../components/controls/CharacterChoice.tsx';
import { Field } from '../../../components/controls/Field.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import type { QuickAction } from '../../../services/database/QuickActionTable.ts';
import type { QuickPrompts } from '../../../services/quickprompts/QuickPrompts.ts';

/**
 * Pairs of a template and its meaning, for the help list at the end of the form. The template is
 * shown literally, while the meaning is translated when drawn. Adding a pair here changes only
 * this list, not what gets replaced in a prompt.
 */
const PLACEHOLDERS = [
  ['{{context}}', 'The text that was shared with Veyra'],
  ['{{user}}', 'User first name'],
  ['{{char}}', 'Character first name'],
] as const;

/**
 * Rendered only while a draft exists, so the edited action is never null here.
 */
export function QuickActionEditor({ prompts, edited }: { prompts: QuickPrompts; edited: QuickAction }) {
  // Selects just the characters, so other changes in the store cause no redraw through this
  // subscription. The draft comes from the parent.
  const characters = useStore(prompts.state, (state) => state.characters);
  // Each input sends an object with a single property, for example only the title, and relies on
  // the rest of the draft being kept. Missing instructions are shown as an empty text, and the
  // draft itself changes only when the user types. Closing the panel goes through the same
  // function that the screen uses as its cleanup.
  return (
    <Panel
      title={t('Edit Quick Prompt')}
      onClose={prompts.closeEditor}
      actions={
        <>
          <Button share kind="danger" onPress={() => void prompts.deleteQuickAction()}>
            {t('Delete')}
          </Button>
          <Button share onPress={() => void prompts.saveQuickAction()}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <View style={styles.form}>
        <Field
          label={t('Title:')}
          value={edited.title}
          placeholder={t('Give your quick prompt a name')}
          onChangeText={(title) => prompts.change({ title })}
        />
        <Field
          multiline
          label={t('Prompt:')}
          value={edited.prompt}
          placeholder={t('Your prompt to process the contextual text')}
          onChangeText={(prompt) => prompts.change({ prompt })}
        />
        <Field
          multiline
          label={t('Extra Instructions:')}
          value={edited.instructions ?? ''}
          placeholder={t('Extra instructions that will be given to your character as part of the system prompt')}
          onChangeText={(instructions) => prompts.change({ instructions })}
        />
        <View>
          <Text as="strong" style={styles.label}>
            {t('Attach a character to your quick prompt:')}
          </Text>
          <CharacterChoice
            label={t('Attach a character to your quick prompt:')}
            characters={characters}
            chosen={edited.characterId}
            onChoose={(characterId) => prompts.change({ characterId })}
          />
        </View>
        <Section title={t('Available Templates')}>
          {PLACEHOLDERS.map(([placeholder, meaning]) => (
            <View key={placeholder} style={styles.row}>
              <Text as="note" style={styles.placeholder}>
                {placeholder}
              </Text>
              <Text as="note" style={styles.meaning}>
                {t(meaning)}
              </Text>
            </View>
          ))}
        </Section>
      </View>
    </Panel>
  );
}

/**
 * The minimum width of the templates lines up their meanings in a column. When the row is too
 * narrow, the meaning wraps below its template.
 */
const styles = StyleSheet.create({
  form: { gap: space.xl },
  label: { marginBottom: space.s },
  row: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m },
  placeholder: { minWidth: 92, color: colour.primary },
  meaning: roomForText(),
});
