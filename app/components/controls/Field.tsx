import { type ReactNode, useId } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { TextField, type TextFieldProps } from './TextField.tsx';

interface Props extends Omit<TextFieldProps, 'isWrong'> {
  /** Shown above the field. Without it, set `placeholder` or `aria-label` for screen readers. */
  label?: string;
  /** Error message, shown below the field. */
  error?: string | null;
  /** Explanation, shown below the field. */
  hint?: string;
  /** Buttons at the right of the field. */
  buttons?: ReactNode;
}

/** A text field with label, explanation and error message. */
export function Field({ label, error, hint, buttons, style, ...rest }: Props) {
  const id = useId();
  const field = (
    <View style={buttons ? styles.beside : undefined}>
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
  if (!buttons) return field;
  return (
    <View style={styles.row}>
      {field}
      <View style={[styles.buttons, label ? styles.belowLabel : null]}>{buttons}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s },
  beside: { flex: 1 },
  buttons: { gap: space.s },
  belowLabel: { marginTop: 28 },
  label: { marginBottom: space.s },
  field: {
    minHeight: 48,
    paddingHorizontal: space.m,
    paddingVertical: 11,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colour.field,
    // Also scrolls the text below the field into view.
    scrollMarginBottom: 48,
  },
  area: { minHeight: 100, maxHeight: 320 },
  line: { flexDirection: 'row', gap: 6, marginTop: 6 },
  error: { flex: 1, color: colour.error },
  hint: { marginTop: 6 },
});
