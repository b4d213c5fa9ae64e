import { useId } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, radius, space } from '../theme/theme.ts';
import { TextField, type TextFieldProps } from './TextField.tsx';

interface Props extends Omit<TextFieldProps, 'isWrong'> {
  /** Stands above the field. Without one, `placeholder` or `aria-label` names it. */
  label?: string;
  /** What is wrong with the text, below the field. */
  error?: string | null;
  /** What belongs here, below the field. */
  hint?: string;
}

/** A text field that says what it wants and what is wrong. */
export function Field({ label, error, hint, style, ...rest }: Props) {
  const id = useId();
  return (
    <View>
      {label ? (
        <Text as="strong" style={styles.label}>
          {label}
        </Text>
      ) : null}
      <TextField
        placeholderTextColor={colour.muted}
        {...rest}
        aria-label={rest['aria-label'] ?? label ?? rest.placeholder}
        aria-describedby={error || hint ? id : undefined}
        isWrong={Boolean(error)}
        style={[styles.field, rest.multiline && styles.area, style]}
      />
      {error ? (
        <View style={styles.line} id={id} aria-live="polite">
          <Icon name="ph:warning-circle-fill" size={16} color={colour.error} />
          <Text as="small" style={styles.error}>
            {error}
          </Text>
        </View>
      ) : hint ? (
        <Text as="small" id={id} style={styles.hint}>
          {hint}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  label: { marginBottom: space.s },
  field: {
    minHeight: 48,
    paddingHorizontal: space.m,
    paddingVertical: 11,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colour.field,
    // What stands below it comes into view with it.
    scrollMarginBottom: 48,
  },
  area: { minHeight: 100, maxHeight: 320 },
  line: { flexDirection: 'row', gap: 6, marginTop: 6 },
  error: { flex: 1, color: colour.error },
  hint: { marginTop: 6 },
});
