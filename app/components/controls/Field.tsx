import { useId, useState } from 'react';
import { StyleSheet, TextInput, type TextInputProps, View } from 'react-native';
import { Icon } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, radius, space, type } from '../theme/theme.ts';

interface Props extends TextInputProps {
  /** Stands above the field. Without one, `placeholder` or `aria-label` names it. */
  label?: string;
  /** What is wrong with the text, below the field. */
  error?: string | null;
  /** What belongs here, below the field. */
  hint?: string;
}

/** A text field that says what it wants and what is wrong. */
export function Field({ label, error, hint, style, multiline, onFocus, onBlur, ...rest }: Props) {
  const [focused, setFocused] = useState(false);
  const id = useId();
  return (
    <View>
      {label ? (
        <Text as="strong" style={styles.label}>
          {label}
        </Text>
      ) : null}
      <TextInput
        {...rest}
        aria-label={rest['aria-label'] ?? label ?? rest.placeholder}
        {...({ 'aria-invalid': Boolean(error), 'aria-describedby': error || hint ? id : undefined } as object)}
        multiline={multiline}
        placeholderTextColor={colour.muted}
        onFocus={(event) => {
          setFocused(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setFocused(false);
          onBlur?.(event);
        }}
        style={[styles.field, multiline && styles.area, focused && styles.focused, error && styles.wrong, style]}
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
    ...type.body,
    minHeight: 48,
    paddingHorizontal: space.m,
    paddingVertical: 11,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colour.field,
    outlineStyle: 'none',
  } as object,
  area: { minHeight: 100, textAlignVertical: 'top', fieldSizing: 'content', maxHeight: 320 } as object,
  focused: { borderColor: colour.primary },
  wrong: { borderColor: colour.error },
  line: { flexDirection: 'row', gap: 6, marginTop: 6 },
  error: { flex: 1, color: colour.error },
  hint: { marginTop: 6 },
});
