import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, onPicture, radius, shade, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { type Place, placeOf } from '../../services/imagegen/studio/modelFilters.ts';
import { Tag } from '../layout/Tag.tsx';
import { AppImage } from '../pictures/AppImage.tsx';
import { Gradient } from '../pictures/Gradient.tsx';
import { DEFAULT_ICON, modelPicture } from './modelPicture.ts';

const PLACE_ICONS: Record<Place, { icon: IconName; label: string }> = {
  cpu: { icon: 'ph:cpu', label: 'CPU' },
  npu: { icon: 'ph:lightning-fill', label: 'NPU' },
  cloud: { icon: 'ph:cloud-fill', label: 'Cloud' },
};

const READY = { icon: 'ph:cloud-check-fill', label: 'Downloaded', foreground: colour.good } as const;
const NOT_DOWNLOADED = {
  icon: 'ph:cloud-arrow-down-fill',
  label: 'Not downloaded',
  foreground: colour.primary,
} as const;
const ONLY_FOR_PHONES = { icon: 'ph:device-mobile', label: 'Made for phones', foreground: colour.muted } as const;

interface Props {
  model: SDModel;
  width: number;
  isChosen: boolean;
  onPress: () => void;
  /** `onDelete` and `onEdit` are used only for the user's own models. */
  onDelete: () => void;
  onEdit?: () => void;
}

/** An image model, shown with one of its pictures. */
export function ModelCard({ model, width, isChosen, onPress, onDelete, onEdit }: Props) {
  const { source, isIcon } = modelPicture(model);
  const isOwn = model.type === SDBaseType.SD_WEBUI;
  const state = model.downloaded ? READY : model.isForPhones ? ONLY_FOR_PHONES : NOT_DOWNLOADED;
  const place = placeOf(model);
  const sign = place && !isOwn ? PLACE_ICONS[place] : undefined;
  return (
    <View style={{ width }}>
      <Press onPress={onPress} aria-current={isChosen} style={[styles.card, isChosen && styles.chosen]}>
        {isIcon ? (
          <AppImage source={source} style={styles.icon} />
        ) : (
          <AppImage source={source} fallback={DEFAULT_ICON} side={SIDE} style={StyleSheet.absoluteFill} />
        )}
        <Gradient colors={SHADE} style={StyleSheet.absoluteFill} />
        <View style={styles.words}>
          <Text as="label" boxed numberOfLines={2} style={onPicture}>
            {model.name}
          </Text>
          <View style={styles.tags}>
            {model.tags.map((tag) => (
              <Tag key={tag} boxed>
                {t(tag)}
              </Tag>
            ))}
          </View>
        </View>
        <View style={[styles.badge, styles.left]} role="img" aria-label={t(state.label)}>
          <Icon name={state.icon} size={18} color={state.foreground} />
        </View>
        {sign ? (
          <View style={[styles.badge, styles.right]}>
            <Icon name={sign.icon} size={14} />
            <Text as="small" boxed style={styles.white}>
              {t(sign.label)}
            </Text>
          </View>
        ) : null}
      </Press>
      {isOwn ? (
        <View style={styles.buttons}>
          {onEdit ? (
            <IconButton
              icon="ph:pencil-simple"
              label={`${t('Edit')} ${model.name}`}
              {...SMALL}
              onPress={onEdit}
              style={styles.button}
            />
          ) : null}
          <IconButton
            icon="ph:trash"
            label={`${t('Delete')} ${model.name}`}
            {...SMALL}
            onPress={onDelete}
            style={styles.button}
          />
        </View>
      ) : null}
    </View>
  );
}

/** Resolution for half the width of a phone. */
const SIDE = 480;
const SMALL = { size: 18, touchMargin: 4 };
const SHADE = [`${shade(0)} 45%`, shade(0.82)];

const styles = StyleSheet.create({
  card: {
    aspectRatio: 1 / 1.4,
    justifyContent: 'flex-end',
    borderRadius: radius.l,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: colour.secondaryBg,
    overflow: 'hidden',
  },
  chosen: { borderColor: colour.primary },
  icon: { position: 'absolute', top: '22%', alignSelf: 'center', width: 72, height: 72, borderRadius: radius.l },
  words: { gap: 6, padding: space.m },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  badge: {
    position: 'absolute',
    top: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    minHeight: 28,
    paddingHorizontal: 8,
    borderRadius: radius.full,
    backgroundColor: shade(0.6),
  },
  left: { left: 8 },
  right: { right: 8 },
  white: { color: colour.text },
  buttons: { position: 'absolute', top: 8, right: 8, flexDirection: 'row', gap: space.s },
  button: { width: 36, height: 36, backgroundColor: shade(0.6), ...elevation.card },
});
