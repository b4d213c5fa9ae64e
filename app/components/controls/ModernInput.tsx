import { useState } from 'react';
import {
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputProps,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { sharedStyles } from '../theme/sharedStyles.ts';
import { type } from '../theme/theme.ts';

interface Props extends Omit<TextInputProps, 'style'> {
  /** Shown in upper case. */
  label: string;
  value?: string;
  onChangeText?: (text: string) => void;
  error?: string | null;
  icon?: IconName;
  showProgressBar?: boolean;
  /** Percent of the bar for each character. */
  progressMultiplier?: number;
  maxProgress?: number;
  infoText?: string;
  /** These two as "#" and six hexadecimal digits. */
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

/** Behind a colour of six digits: about 5 %. */
const FAINT = '0D';

/** A labelled text card with a bar for its length, an error bubble and a hint line. */
export function ModernInput(props: Props) {
  const {
    label,
    value = '',
    placeholder = `Enter ${label.toLowerCase()}`,
    error,
    icon = 'ph:pencil-simple',
    showProgressBar = true,
    progressMultiplier = 5,
    maxProgress = 100,
    infoText,
    primaryColor = '#4facfe',
    errorColor = '#EF4444',
    placeholderColor = '#6B7280',
    iconColor = '#6B7280',
    backgroundColor = 'rgba(255, 255, 255, 0.05)',
    borderColor = 'rgba(255, 255, 255, 0.1)',
    containerStyle,
    inputCardStyle,
    labelStyle,
    inputStyle,
    errorStyle,
    onFocus,
    onBlur,
    ...rest
  } = props;
  const [focused, setFocused] = useState(false);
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
        <Text style={[modernInputStyles.floatingLabel, { color: accent ?? '#9CA3AF' }, labelStyle]}>
          {label.toUpperCase()}
        </Text>
        <View style={modernInputStyles.inputRow}>
          <TextInput
            returnKeyType="done"
            autoCapitalize="sentences"
            {...rest}
            value={value}
            placeholder={placeholder}
            placeholderTextColor={placeholderColor}
            selectionColor={primaryColor}
            aria-label={label}
            {...({ 'aria-invalid': Boolean(error) } as object)}
            onFocus={(event) => {
              setFocused(true);
              onFocus?.(event);
            }}
            onBlur={(event) => {
              setFocused(false);
              onBlur?.(event);
            }}
            style={[
              modernInputStyles.textInput,
              rest.multiline && styles.area,
              { caretColor: primaryColor } as object,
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
          <View style={modernInputStyles.errorBubble} aria-live="polite">
            <View style={modernInputStyles.errorContent}>
              <Icon name="ph:warning-circle-fill" size={16} color={errorColor} />
              <Text style={[modernInputStyles.errorText, { color: errorColor }, errorStyle]}>{error}</Text>
            </View>
          </View>
        ) : null}
        {infoText ? (
          <View style={sharedStyles.infoContainer}>
            <Icon name="ph:info" size={16} color="grey" />
            <Text style={sharedStyles.infoText}>{infoText}</Text>
          </View>
        ) : null}
      </View>
    </View>
  );
}

/** For cards of the same look around other controls. */
export const modernInputStyles = StyleSheet.create({
  inputSection: { marginBottom: 20 },
  inputCard: { padding: 16, borderRadius: 20, borderWidth: 1 },
  floatingLabel: { ...type.small, fontWeight: '700', letterSpacing: 0.8, marginBottom: 4 },
  inputRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  textInput: {
    ...type.body,
    flex: 1,
    minWidth: 0,
    minHeight: 36,
    paddingVertical: 6,
    ...({ outlineStyle: 'none' } as object),
  },
  inputIconContainer: { width: 24, alignItems: 'center' },
  progressContainer: {
    height: 2,
    marginTop: 8,
    borderRadius: 1,
    backgroundColor: 'rgba(255, 255, 255, 0.1)',
    overflow: 'hidden',
  },
  progressBar: { height: 2, borderRadius: 1 },
  errorBubble: { marginTop: 12, padding: 10, borderRadius: 12, backgroundColor: 'rgba(239, 68, 68, 0.12)' },
  errorContent: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  errorText: { ...type.note, flex: 1 },
});

const styles = StyleSheet.create({
  area: { minHeight: 72, maxHeight: 360, textAlignVertical: 'top', fieldSizing: 'content' } as object,
});
