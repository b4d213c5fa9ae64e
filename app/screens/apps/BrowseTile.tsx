/*
 * Draws a dashed placeholder with a plus sign, shaped like an app tile so that it can stand in the
 * same grid. It borrows the tile styles and follows the same size constants, so a change to those
 * affects both.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, shine } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { SMALL_TILE, type TileSize, tileStyles } from './AppTile.tsx';

/** Opens the list of all mini-apps. */
export function BrowseTile({ size, onPress }: { size: TileSize; onPress: () => void }) {
  // Needs the shared constant itself, as in AppTile; an equal copy would count as normal size.
  const isSmall = size === SMALL_TILE;
  const { width, icon } = size;
  return (
    <View style={[tileStyles.tile, { width }]}>
      <Press onPress={onPress} style={[tileStyles.press, isSmall && tileStyles.small]}>
        <View style={[styles.place, { width: icon, height: icon, borderRadius: icon * 0.28 }]}>
          <Icon name="ph:plus" size={icon * 0.36} color={colour.primary} />
        </View>
        <LocalisedText as={isSmall ? 'small' : 'label'} boxed numberOfLines={2} style={tileStyles.name}>
          Browse Apps
        </LocalisedText>
      </Press>
    </View>
  );
}

/**
 * Width, height and corner radius are missing here because they follow the icon size: an icon of
 * 100 gives a radius of 28 and a plus sign of 36.
 */
const styles = StyleSheet.create({
  place: {
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: shine(0.22),
    backgroundColor: colour.thinGlass,
  },
});
