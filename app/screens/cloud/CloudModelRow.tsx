/*
 * Draws one selectable cloud model as a card: picture or first letter, title, a popularity bar
 * with its message count, and the description. The card keeps no state of its own: the caller
 * passes in the share, the finished count text and the chosen flag, and gets presses back through
 * two callbacks. The wording of the count is exported separately, so the sheet that lists the
 * cards makes the text and hands it back in as a prop.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Tag } from '../../components/layout/Tag.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import { type CloudModel, RECOMMENDED_MODEL_ID } from '../../models/cloudModels.ts';
import { humaniseNumber } from '../../services/utils/numbers.ts';

/**
 * Shared by the image, the letter that stands in for it and the left margin of "Show more", so the
 * three stay aligned when the size changes.
 */
const PICTURE = 44;

interface Props {
  model: CloudModel;
  title?: string;
  /** Its share of all messages, from 0 to 1. */
  share: number;
  /**
   * Finished text. An empty string removes the bar together with the text, so `share` is not drawn
   * then.
   */
  count: string;
  chosen: boolean;
  onPress: () => void;
  /** Missing when the whole description is visible. */
  onExpand?: () => void;
}

/**
 * The raw number picks the singular before it is shortened for reading: 1 gives "message", while 0
 * and 2 both give "messages".
 */
export const countMessages = (count: number) =>
  t(count === 1 ? '{{count}} message' : '{{count}} messages', { count: humaniseNumber(count) });

/** A cloud model with its description and popularity. */
export function CloudModelRow({ model, title = model.name, share, count, chosen, onPress, onExpand }: Props) {
  // Both prices must be 0: a prompt price of 0 with a completion price above 0 does not count. The
  // recommended model is left out whatever its prices are.
  const isFree = model.id !== RECOMMENDED_MODEL_ID && model.pricing.prompt === 0 && model.pricing.completion === 0;
  // Changes nothing but the background of the letter, so it has no visible effect on a model with
  // an image.
  const isPopular = model.messageCount > 0;
  // "Show more" sits beside the main press area and not inside it, so expanding a description does
  // not select the model. The letter comes from spreading the name, which splits by code point and
  // keeps an emoji whole; an empty name gives no letter instead of an error.
  return (
    <View style={[styles.card, chosen && styles.chosen]}>
      <Press onPress={onPress} aria-current={chosen} style={styles.row}>
        {model.imageUrl ? (
          <AppIcon source={model.imageUrl} size={PICTURE} />
        ) : (
          <View aria-hidden style={[styles.letter, isPopular && styles.popular]}>
            <Text as="label" boxed>
              {[...model.name][0]?.toUpperCase()}
            </Text>
          </View>
        )}
        <View style={styles.words}>
          <View style={styles.head}>
            <Text as="label" numberOfLines={1} style={[styles.name, chosen && styles.blue]}>
              {title}
            </Text>
            {isFree ? <Tag>{t('LIMTED')}</Tag> : null}
          </View>
          {count ? (
            <View style={styles.popularity}>
              <View style={styles.track}>
                <View style={[styles.bar, { width: `${share * 100}%` }]} />
              </View>
              <Text as="small">{count}</Text>
            </View>
          ) : null}
          <Text as="note" numberOfLines={onExpand ? 1 : undefined}>
            {model.description}
          </Text>
        </View>
        {chosen ? <Icon name="ph:check-circle-fill" size={24} color={colour.primary} /> : null}
      </Press>
      {onExpand ? (
        <Press onPress={onExpand} style={styles.more}>
          <Text as="strong" style={styles.blue}>
            {t('Show more')}
          </Text>
        </Press>
      ) : null}
    </View>
  );
}

/**
 * The card has a transparent border from the start, so choosing it recolours the border without
 * moving the content. The bar is a percentage of the 90 wide track: a share of 0.25 becomes 25%,
 * which is 22.5. The margin of "Show more" adds the row's padding, the picture and the gap, which
 * puts it under the words.
 */
const styles = StyleSheet.create({
  card: { borderRadius: radius.l, borderWidth: 1, borderColor: 'transparent', backgroundColor: colour.raised },
  chosen: { borderColor: colour.tintLine, backgroundColor: colour.tint },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, padding: space.m, borderRadius: radius.l },
  letter: {
    width: PICTURE,
    height: PICTURE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PICTURE / 2,
    backgroundColor: colour.border,
  },
  popular: { backgroundColor: colour.mine },
  words: { flex: 1, gap: 4 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
  blue: { color: colour.primary },
  popularity: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  track: { width: 90, height: 4, borderRadius: 2, backgroundColor: colour.border, overflow: 'hidden' },
  bar: { height: 4, backgroundColor: colour.primary },
  more: { alignSelf: 'flex-start', minHeight: 36, marginLeft: PICTURE + space.m * 2, justifyContent: 'center' },
});
