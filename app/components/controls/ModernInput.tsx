import { useId, useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, formColours, shine, type } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { sharedStyles } from '../theme/sharedStyles.ts';
import { TextField, type TextFieldProps } from './TextField.tsx';

interface Props extends Omit<TextFieldProps, 'style' | 'isWrong' | 'onFocusChange'> {
  /** Shown in upper case. */
  label: string;
  value?: string;
  onChangeText?: (text: string) => void;
  error?: string | null;
  icon?: IconName;
  showProgressBar?: boolean;
  /** Percentage of the progress bar for each character. */
  progressMultiplier?: number;
  maxProgress?: number;
  infoText?: string;
  /** Both colours are "#" and six hexadecimal digits. */
  primaryColor?: string;
  errorColor?: string;
  placeholderColor?: string;
  iconColor?: string;
  backgroundColor?: string;
  borderColor?: string;
  containerStyle?: StyleProp<ViewStyle>;
  inputCardStyle?: StyleProp<ViewStyle>;
  labelStyle?: StyleProp<TextStyle>;
  inputStyle?: StyleProp<TextStyle>;
  errorStyle?: StyleProp<TextStyle>;
}

/** Opacity of about 5 %, appended to a colour with six digits. */
const FAINT = '0D';

/** A text field in a card, with a bar for its length, an error message and a hint. */
export function ModernInput(props: Props) {
  const {
    label,
    value = '',
    placeholder = t('Enter {{field}}', { field: label.toLowerCase() }),
    error,
    icon = 'ph:pencil-simple',
    showProgressBar = true,
    progressMultiplier = 5,
    maxProgress = 100,
    infoText,
    primaryColor = formColours.accent,
    errorColor = formColours.error,
    placeholderColor = colour.muted,
    iconColor = formColours.quiet,
    backgroundColor = shine(0.05),
    borderColor = colour.hairline,
    containerStyle,
    inputCardStyle,
    labelStyle,
    inputStyle,
    errorStyle,
    ...rest
  } = props;
  const [focused, setFocused] = useState(false);
  const id = useId();
  const accent = error ? errorColor : focused ? primaryColor : undefined;
  const card = {
    borderColor: accent ?? borderColor,
    backgroundColor: accent ? `${accent}${FAINT}` : backgroundColor,
    boxShadow: focused ? `0 0 10px ${primaryColor}33` : undefined,
  };
  const progress = Math.min(value.length * progressMultiplier, maxProgress);

  return (
    <View style={[modernInputStyles.inputSection, containerStyle]}>
      <View style={[modernInputStyles.inputCard, card, inputCardStyle]}>
        <Text style={[modernInputStyles.floatingLabel, { color: accent ?? formColours.label }, labelStyle]}>
          {label.toUpperCase()}
        </Text>
        <View style={modernInputStyles.inputRow}>
          <TextField
            returnKeyType="done"
            autoCapitalize="sentences"
            {...rest}
            value={value}
            placeholder={placeholder}
            placeholderTextColor={placeholderColor}
            selectionColor={primaryColor}
            aria-label={label}
            aria-describedby={error || infoText ? id : undefined}
            isWrong={Boolean(error)}
            onFocusChange={setFocused}
            style={[
              modernInputStyles.textInput,
              rest.multiline && styles.area,
              { caretColor: primaryColor },
              inputStyle,
            ]}
          />
          <View style={modernInputStyles.inputIconContainer}>
            <Icon name={icon} size={18} color={accent ?? iconColor} />
          </View>
        </View>
        {showProgressBar ? (
          <View style={modernInputStyles.progressContainer}>
            <View
              testID="length"
              style={[modernInputStyles.progressBar, { width: `${progress}%`, backgroundColor: primaryColor }]}
            />
          </View>
        ) : null}
        {error ? (
          <View id={id} style={modernInputStyles.errorBubble} aria-live="polite">
            <View style={modernInputStyles.errorContent}>
              <Icon name="ph:warning-circle-fill" size={16} color={errorColor} />
              <Text style={[modernInputStyles.errorText, { color: errorColor }, errorStyle]}>{error}</Text>
            </View>
          </View>
        ) : null}
        {infoText ? (
          <View style={sharedStyles.infoContainer}>
            <Icon name="ph:info" size={16} color={colour.muted} />
            <Text id={error ? undefined : id} style={sharedStyles.infoText}>
              {infoText}
            </Text>
          </View>
        ) : null}
      </View>
    </View>
  );
}

/** For similar cards with other controls. */
export const modernInputStyles = StyleSheet.create({
  inputSection: { marginBottom: 20 },
  inputCard: { padding: 16, borderRadius: 20, borderWidth: 1 },
  floatingLabel: { ...type.small, fontWeight: '700', letterSpacing: 0.8, marginBottom: 4 },
  inputRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  textInput: {
    flex: 1,
    minHeight: 36,
    paddingVertical: 6,
  },
  inputIconContainer: { width: 24, alignItems: 'center' },
  progressContainer: {
    height: 2,
    marginTop: 8,
    borderRadius: 1,
    backgroundColor: colour.hairline,
    overflow: 'hidden',
  },
  progressBar: { height: 2, borderRadius: 1 },
  errorBubble: { marginTop: 12, padding: 10, borderRadius: 12, backgroundColor: formColours.errorTint },
  errorContent: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  errorText: { ...type.note, flex: 1 },
});

const styles = StyleSheet.create({
  area: { minHeight: 72, maxHeight: 360 },
});
