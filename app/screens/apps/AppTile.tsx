/*
 * Draws one mini-app in the grid as an icon with its name, a progress ring over the icon until the
 * app is ready, and at most one corner badge. The tile keeps no state: the caller passes the size,
 * picks the badge and supplies the handlers. The small look depends on being given the exported
 * SMALL_TILE object itself, so callers must pass these constants on and not build their own. The
 * tile styles are exported too, so that other elements of the grid line up with it.
 */
import { StyleSheet, View } from 'react-native';
import type { IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, onPicture, radius, shade, space } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { Ring } from '../../components/pictures/Ring.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { useAnnouncement } from '../../components/text/useAnnouncement.ts';
import { t } from '../../i18n/translation.ts';
import { isReady, type MiniAppTile } from '../../services/apps/AppGrid.ts';

/**
 * All in layout pixels. The icon must be narrower than the tile, because the badge is placed from
 * the margin beside it: (150 - 100) / 2 - 10 puts it 15 from the left edge of a normal tile, and
 * (80 - 60) / 2 - 10 puts it at 0 on a small one.
 */
export interface TileSize {
  width: number;
  height: number;
  icon: number;
}

export const NORMAL_TILE: TileSize = { width: 150, height: 200, icon: 100 };
export const SMALL_TILE: TileSize = { width: 80, height: 120, icon: 60 };

/** The button in the corner of a tile. */
export type Badge = 'remove' | 'resume' | 'update';

/**
 * The labels are translation keys, and each is spoken before the app's name, which is why the
 * second one ends with "of".
 */
const BADGES: Record<Badge, { icon: IconName; label: string; color: string }> = {
  remove: { icon: 'ph:minus-bold', label: 'Uninstall', color: colour.danger },
  resume: { icon: 'ph:cloud-arrow-down-fill', label: 'Continue the download of', color: colour.primary },
  update: { icon: 'ph:cloud-arrow-down-fill', label: 'Update', color: colour.primary },
};

interface Props {
  tile: MiniAppTile;
  size: TileSize;
  badge?: Badge;
  onPress: () => void;
  /**
   * A handler is required for every kind of badge, so the caller can change the badge without
   * changing the handlers.
   */
  onBadge: Record<Badge, () => void>;
}

export function AppTile({ tile, size, badge, onPress, onBadge }: Props) {
  // This compares identity, not numbers: a copy with the same width and height would get the
  // normal text, gap and badge.
  const isSmall = size === SMALL_TILE;
  useAnnouncement(isReady(tile), `${t('Installed')}: ${t(tile.name)}`);
  // A button can't contain another one, so the badge is outside of the tile.
  return (
    <View style={[tileStyles.tile, { width: size.width }]}>
      <Press onPress={onPress} aria-label={t(tile.name)} style={[tileStyles.press, isSmall && tileStyles.small]}>
        <View>
          <AppIcon source={tile.icon} size={size.icon} />
          {isReady(tile) ? null : (
            <View style={[styles.loading, { borderRadius: size.icon * 0.28 }]}>
              <Ring
                share={(tile.downloadedPercent || 0) / 100}
                size={size.icon * 0.84}
                width={size.icon * 0.05}
                label={t('Download')}
              />
            </View>
          )}
        </View>
        <LocalisedText as={isSmall ? 'small' : 'label'} boxed numberOfLines={2} style={tileStyles.name}>
          {tile.name}
        </LocalisedText>
      </Press>
      {badge ? (
        <IconButton
          icon={BADGES[badge].icon}
          label={`${t(BADGES[badge].label)} ${t(tile.name)}`}
          size={isSmall ? 16 : 20}
          touchMargin={5}
          onPress={onBadge[badge]}
          style={[
            styles.badge,
            { backgroundColor: BADGES[badge].color, left: (size.width - size.icon) / 2 - 10 },
            isSmall && styles.smallBadge,
          ]}
        />
      ) : null}
    </View>
  );
}

/** Styles for all elements of the grid. */
export const tileStyles = StyleSheet.create({
  tile: { alignSelf: 'center' },
  press: { alignItems: 'center', gap: space.m, paddingTop: space.m },
  small: { gap: 6 },
  name: { ...onPicture, textAlign: 'center', color: colour.text },
});

const styles = StyleSheet.create({
  loading: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: shade(0.55),
  },
  badge: {
    position: 'absolute',
    top: 2,
    width: 34,
    height: 34,
    borderRadius: radius.full,
    borderWidth: 3,
    borderColor: colour.background,
  },
  smallBadge: { width: 28, height: 28 },
});
