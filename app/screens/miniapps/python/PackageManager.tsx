/*
 * Lets the user install and delete Python packages and read the output of these operations. The
 * component keeps nothing itself: the typed name, the output and the package list all live in the
 * workshop's store. Typing and closing the output write to that store directly, while installing
 * and deleting go through the workshop's methods.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../../design/Icon.tsx';
import { IconButton } from '../../../../design/IconButton.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, fonts, onPicture, radius, roomForText, space, textRow, type } from '../../../../design/theme.ts';
import { TextField } from '../../../components/controls/TextField.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import { t } from '../../../i18n/translation.ts';
import type { PythonWorkshop } from '../../../services/python/PythonWorkshop.ts';
import { formatBytes } from '../../../services/utils/numbers.ts';
import { Console } from './Console.tsx';

/**
 * The workshop must be the one the screen uses, since its store is shared with the editor and the
 * script console.
 */
export function PackageManager({ workshop }: { workshop: PythonWorkshop }) {
  const { packageName, packageOutput, packages } = useStore(workshop.state);
  // Used by both the Enter key and the Add button, so the two act alike. The name goes over
  // exactly as typed, so what happens with a blank one is up to the workshop.
  const install = () => void workshop.handleInstall(packageName);
  // The output block exists only while there is an output object, and its close button sets that
  // to null. The object is spread into the console, so its fields must match the console's props.
  // An empty list shows a note instead of rows. Package names serve as row keys and therefore have
  // to be unique.
  return (
    <Section title={t('Package Manager')} gap={space.m}>
      <View style={styles.line}>
        <Text style={styles.command}>pip install</Text>
        <TextField
          value={packageName}
          onChangeText={(name) => workshop.state.setState({ packageName: name })}
          onSubmitEditing={install}
          placeholder="package-name"
          placeholderTextColor={colour.muted}
          autoCapitalize="none"
          autoCorrect={false}
          spellCheck={false}
          style={styles.name}
        />
        <Press onPress={install} style={styles.button}>
          <Text as="strong" style={styles.add}>
            {t('Add')}
          </Text>
        </Press>
      </View>
      {packageOutput ? (
        <View>
          <View style={styles.outputHead}>
            <Text as="strong" style={onPicture}>
              {t('Console Output')}
            </Text>
            <IconButton
              icon="ph:x"
              label="Close"
              size={18}
              onPress={() => workshop.state.setState({ packageOutput: null })}
            />
          </View>
          <Console {...packageOutput} />
        </View>
      ) : null}
      {packages.length ? null : (
        <Text as="note" style={onPicture}>
          {t('No packages installed.')}
        </Text>
      )}
      <View>
        {packages.map(({ name, size }) => (
          <View key={name} style={styles.row}>
            <Icon name="ph:package" size={20} color={colour.muted} />
            <Text as="label" numberOfLines={1} style={[onPicture, styles.package]}>
              {name}
            </Text>
            <Text as="small">{formatBytes(size)}</Text>
            <Press
              aria-label={`${t('Delete')} ${name}`}
              onPress={() => workshop.handleDelete(name)}
              style={styles.delete}
            >
              <Text as="note" style={onPicture}>
                {t('Delete')}
              </Text>
            </Press>
          </View>
        ))}
      </View>
    </Section>
  );
}

/**
 * In a row, only the name may shrink, and it is cut to one line, so a long name does not push the
 * size and the delete button out of view. The automatic left margin moves the button to the right
 * edge, while the size stays next to the name.
 */
const styles = StyleSheet.create({
  line: {
    ...textRow,
    paddingLeft: space.l,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.border,
    backgroundColor: colour.field,
  },
  command: { ...type.code, color: colour.muted },
  name: {
    ...type.code,
    ...roomForText(),
    minHeight: 48,
    paddingHorizontal: space.s,
    color: colour.text,
    fontFamily: fonts.mono,
  },
  button: { minHeight: 44, justifyContent: 'center', paddingHorizontal: space.l },
  add: { color: colour.primary },
  outputHead: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: 44 },
  package: { flexShrink: 1 },
  delete: { minHeight: 44, justifyContent: 'center', marginLeft: 'auto', paddingLeft: space.m },
});
