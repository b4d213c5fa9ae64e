/*
 * Edits one colour as text or with a picker that the palette button opens and closes. The parent
 * owns the value and the error; both inputs report through the same `onChange`, and just the open
 * state of the picker is kept here.
 */
import { useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space, textScale } from '../../../design/theme.ts';
import { ColourPicker } from '../../components/controls/ColourPicker.tsx';
import { TextField } from '../../components/controls/TextField.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  /**
   * An untranslated key, like `text` and `error`: the row calls `t` on all three, so callers must
   * not translate them first.
   */
  label: string;
  text: string;
  /** Used if the user hasn't chosen one. */
  usual: string;
  /**
   * May be unfinished input, since each keystroke is reported. Null shows as an empty field.
   */
  value: string | null;
  error?: string;
  onChange: (value: string) => void;
}

/**
 * Six hex digits after the hash, in either case; short forms such as #fff don't match.
 */
const IS_COLOUR = /^#[0-9a-f]{6}$/i;

/** A colour setting with a text field and a colour picker. */
export function ColourRow({ label, text, usual, value, error, onChange }: Props) {
  const id = useId();
  const [isPicking, setIsPicking] = useState(false);
  // Gives the button and the picker a complete colour while the user is still typing. "#ff8800" is
  // used as it is, whereas "#ff88" or null gives `usual`. The text field shows the raw value
  // instead, so that typing isn't overwritten.
  const shown = value && IS_COLOUR.test(value) ? value : usual;
  return (
    <View style={styles.row}>
      <View style={styles.line}>
        <Text as="strong" style={styles.label}>
          {t(label)}
        </Text>
        <IconButton
          icon="ph:palette-fill"
          label={`${t(label)}: ${t('Choose')}`}
          color={shown}
          aria-expanded={isPicking}
          onPress={() => setIsPicking(!isPicking)}
        />
        <TextField
          value={value ?? ''}
          onChangeText={(typed) => onChange(typed.trim())}
          placeholder="#RRGGBB"
          placeholderTextColor={colour.muted}
          autoCapitalize="none"
          autoCorrect={false}
          aria-label={t(label)}
          isWrong={Boolean(error)}
          aria-describedby={error ? id : undefined}
          style={styles.field}
        />
      </View>
      {error ? (
        <Hint tone="error" id={id}>
          {t(error)}
        </Hint>
      ) : null}
      {isPicking ? <ColourPicker label={t(label)} value={shown} onChange={onChange} /> : null}
      <Hint>{t(text)}</Hint>
    </View>
  );
}

/**
 * The basis of the label and the width of the field grow with the text scale. When the line gets
 * too narrow it wraps, and the wrapped controls stay at the right edge.
 */
const styles = StyleSheet.create({
  row: { gap: space.s, paddingVertical: 6 },
  line: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', alignItems: 'center', gap: space.s },
  label: { flexGrow: 1, flexBasis: 130 * textScale },
  field: {
    width: 110 * textScale,
    minHeight: 40,
    paddingHorizontal: space.s,
    textAlign: 'center',
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.fieldLine,
  },
});
