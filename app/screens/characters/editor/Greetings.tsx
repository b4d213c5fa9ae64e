/*
 * Edits the list of first messages, one text field per entry. The list lives in the editor's
 * state, and adding, typing and removing each hand core.change a complete new array. An entry's
 * position is its only identity, so the callbacks work by index.
 */
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../../design/IconButton.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, formColours, space } from '../../../../design/theme.ts';
import { Field } from '../../../components/controls/Field.tsx';
import { modernInputStyles } from '../../../components/controls/ModernInput.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { t } from '../../../i18n/translation.ts';
import { useEditor, useEditorState } from './useEditor.ts';

/**
 * The empty greeting described here is an ordinary entry holding an empty string. It is therefore
 * kept in the list and not filtered out.
 */
const HELP =
  'Set greetings your characters starts the conversation with. One will be chosen randomly each time you start a new chat.\n\nYou can create an empty greeting to have you speak first when starting a chat.';

/** Possible first messages of the character. */
export function Greetings() {
  const { core } = useEditor();
  // Treat this array as read-only. The spread, with() and toSpliced() all copy it, so the state
  // sees a new list: from ['Hi', 'Yo'], adding gives ['Hi', 'Yo', ''] and removing index 0 gives
  // ['Yo'].
  const greetings = useEditorState((state) => state.greetings);
  // The index serves as the key because texts can repeat, as two empty greetings do. A key made
  // from the text would also change with each letter, remounting the field and losing the focus.
  return (
    <View style={[modernInputStyles.inputCard, styles.card]}>
      <View style={styles.head}>
        <Text style={[modernInputStyles.floatingLabel, styles.label]}>{t('Greetings').toUpperCase()}</Text>
        <IconButton
          icon="ph:plus"
          label={t('Add a greeting')}
          size={20}
          color={colour.primary}
          touchMargin={4}
          onPress={() => core.change({ greetings: [...greetings, ''] })}
          style={styles.add}
        />
      </View>
      {greetings.map((greeting, at) => (
        <View key={at} style={styles.row}>
          <View style={styles.field}>
            <Field
              multiline
              value={greeting}
              placeholder={t('Type your greeting here... leave empty for no greeting.')}
              placeholderTextColor={formColours.quiet}
              onChangeText={(text) => core.change({ greetings: greetings.with(at, text) })}
              style={styles.text}
            />
          </View>
          <IconButton
            icon="ph:trash"
            label={t('Remove')}
            size={20}
            color={colour.muted}
            onPress={() => core.change({ greetings: greetings.toSpliced(at, 1) })}
          />
        </View>
      ))}
      <Hint>{t(HELP)}</Hint>
    </View>
  );
}

/**
 * The field takes the width left over by the bin button and may grow from 48 to 240 in height. The
 * negative right margin moves the button closer to the edge of the card.
 */
const styles = StyleSheet.create({
  card: { gap: space.m, borderColor: colour.hairline, backgroundColor: colour.glass },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  label: { marginBottom: 0, color: formColours.label },
  add: { width: 36, height: 36, backgroundColor: colour.tint },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.xs, marginRight: -space.s },
  field: { flex: 1 },
  text: { minHeight: 48, maxHeight: 240 },
});
