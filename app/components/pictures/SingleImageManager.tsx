import type { ReactNode } from 'react';
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, formColours, onFill, shade, shine, type } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { LocalisedText } from '../text/LocalisedText.tsx';
import { AppImage } from './AppImage.tsx';
import { Gradient } from './Gradient.tsx';

interface Props {
  title: string;
  subtitle: string;
  /** Picks or changes the picture. */
  onPress: () => void;
  imageSource?: string | null;
  hasImage?: boolean;
  onRemove?: () => void;
  /** Shows or hides the remove button. By default it depends on the picture. */
  canRemove?: boolean;
  icon?: IconName;
  /** Two colours, each "#" and six hexadecimal digits. */
  gradientColors?: readonly [string, string];
  isLocked?: boolean;
  lockedMessage?: string;
  isLoading?: boolean;
  /** Shown instead of the picture. */
  customPreview?: ReactNode;
  containerStyle?: StyleProp<ViewStyle>;
  /** Height of the preview. */
  height?: number;
}

/** A card to add, change and remove a picture. */
export function SingleImageManager(props: Props) {
  const { title, subtitle, icon = 'ph:image', gradientColors = formColours.gradient } = props;
  const { onPress, isLocked = false, isLoading = false, containerStyle, height = 120 } = props;
  const [first] = gradientColors;
  return (
    <View style={[imgMngrStyles.imageCard, containerStyle]}>
      <View style={imgMngrStyles.cardHeader}>
        <View style={imgMngrStyles.cardHeaderLeft}>
          <View style={[imgMngrStyles.iconContainer, { backgroundColor: `${first}20` }]}>
            <Icon name={icon} size={20} color={first} />
          </View>
          <View style={imgMngrStyles.cardHeaderText}>
            <Text style={imgMngrStyles.cardTitle}>{title}</Text>
            <Text style={imgMngrStyles.cardSubtitle}>{subtitle}</Text>
          </View>
        </View>
      </View>
      <Pressable
        role="button"
        aria-label={t('{{title}}: preview', { title })}
        disabled={isLocked || isLoading}
        onPress={onPress}
        style={[imgMngrStyles.preview, { height }]}
      >
        <Preview {...props} gradientColors={gradientColors} />
      </Pressable>
      <Actions {...props} gradientColors={gradientColors} />
    </View>
  );
}

type PartProps = Props & { gradientColors: readonly [string, string] };

function Preview(props: PartProps) {
  const { customPreview, isLocked, isLoading, imageSource, gradientColors } = props;
  const { lockedMessage = 'This image cannot be modified', hasImage = Boolean(imageSource) } = props;
  const [first, second] = gradientColors;
  if (customPreview) {
    return (
      <>
        {customPreview}
        {isLocked ? null : <ChangeVeil />}
      </>
    );
  }
  if (isLocked) return <Message icon="ph:lock" foreground={formColours.label} text={lockedMessage} />;
  if (isLoading) return <Message icon="ph:arrows-clockwise" foreground={first} text="Loading..." />;
  if (hasImage && imageSource) {
    return (
      <>
        <AppImage source={imageSource} style={StyleSheet.absoluteFill} />
        <ChangeVeil />
      </>
    );
  }
  return (
    <Gradient
      colors={[`${first}20`, `${second}10`]}
      angle={135}
      style={[imgMngrStyles.placeholder, { borderColor: first }]}
    >
      <Message icon="ph:plus" foreground={first} text="Add Image" />
    </Gradient>
  );
}

const Message = ({ icon, foreground, text }: { icon: IconName; foreground: string; text: string }) => (
  <View style={imgMngrStyles.message}>
    <Icon name={icon} size={32} color={foreground} />
    <LocalisedText as="strong" style={{ color: foreground, textAlign: 'center' }}>
      {text}
    </LocalisedText>
  </View>
);

const ChangeVeil = () => (
  <View style={imgMngrStyles.veil}>
    <View style={imgMngrStyles.chip}>
      <Icon name="ph:pencil-simple" size={14} />
      <LocalisedText as="small" style={{ color: colour.text }}>
        Change
      </LocalisedText>
    </View>
  </View>
);

function Actions(props: PartProps) {
  const {
    isLocked,
    isLoading,
    imageSource,
    hasImage = Boolean(imageSource),
    onPress,
    onRemove,
    gradientColors,
  } = props;
  const { canRemove = hasImage && Boolean(onRemove) } = props;
  if (isLocked) {
    return (
      <View style={imgMngrStyles.actions}>
        <View role="button" aria-disabled style={[imgMngrStyles.button, imgMngrStyles.locked]}>
          <Icon name="ph:lock" size={16} color={formColours.label} />
          <LocalisedText as="strong" style={{ color: formColours.label }}>
            Locked
          </LocalisedText>
        </View>
      </View>
    );
  }
  const [icon, text]: [IconName, string] = isLoading
    ? ['ph:arrows-clockwise', 'Loading...']
    : hasImage
      ? ['ph:pencil-simple', 'Change']
      : ['ph:plus', 'Add'];
  return (
    <View style={imgMngrStyles.actions}>
      <Press disabled={isLoading} onPress={onPress} style={imgMngrStyles.mainButton}>
        <Gradient colors={gradientColors} angle={90} style={imgMngrStyles.button}>
          <Icon name={icon} size={16} />
          <LocalisedText as="strong" style={onFill}>
            {text}
          </LocalisedText>
        </Gradient>
      </Press>
      {canRemove ? (
        <Press disabled={isLoading} onPress={onRemove} style={[imgMngrStyles.button, imgMngrStyles.removeButton]}>
          <Icon name="ph:trash" size={16} color={formColours.error} />
          <LocalisedText as="strong" style={{ color: formColours.error }}>
            Remove
          </LocalisedText>
        </Press>
      ) : null}
    </View>
  );
}

/** For similar cards. */
export const imgMngrStyles = StyleSheet.create({
  imageCard: {
    gap: 14,
    marginBottom: 20,
    padding: 16,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: shine(0.05),
    ...elevation.card,
  },
  cardHeader: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  cardHeaderLeft: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12 },
  iconContainer: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: 20 },
  cardHeaderText: { flex: 1 },
  cardTitle: { ...type.label, fontSize: (17 * (type.label.fontSize ?? 16)) / 16 },
  cardSubtitle: { ...type.note, color: formColours.label },
  preview: { borderRadius: 14, overflow: 'hidden', backgroundColor: shade(0.25) },
  placeholder: { flex: 1, borderRadius: 14, borderWidth: 1.5, borderStyle: 'dashed' },
  message: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 6, padding: 8 },
  veil: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: shade(0.35),
  },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 999,
    backgroundColor: shade(0.6),
  },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  mainButton: { flex: 1, minWidth: 120, borderRadius: 12 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    minHeight: 44,
    paddingHorizontal: 16,
    borderRadius: 12,
  },
  removeButton: { backgroundColor: formColours.errorTint },
  locked: { flex: 1, backgroundColor: formColours.lockedTint },
});
