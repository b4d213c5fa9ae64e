/*
 * Shows the installed mini-apps as a grid that can be rearranged by dragging, and opens, removes,
 * resumes or updates them. An AppGrid object owns the list and does the work, while this component
 * subscribes to its store and only keeps whether the remove mode is on. That mode changes what a
 * tile does: its badge becomes the remove button and pressing the tile itself has no effect. A
 * popup covers the screen for as long as the grid reports an update.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, useWindowDimensions } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, space } from '../../../design/theme.ts';
import { useGlobalState } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { DragGrid } from '../../components/layout/DragGrid.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useBackPress } from '../../components/navigation/useBackPress.ts';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { t } from '../../i18n/translation.ts';
import { AppGrid, type MiniAppTile } from '../../services/apps/AppGrid.ts';
import { AppTile, NORMAL_TILE, SMALL_TILE } from './AppTile.tsx';
import { BrowseTile } from './BrowseTile.tsx';

/**
 * Counted once per tile when the columns are worked out. At a width of 400, normal tiles give
 * floor(400 / 160) = 2 columns and small ones floor(400 / 90) = 4. A window narrower than one tile
 * still gets one column.
 */
const GAP = 10;
/** With fewer tiles, a button to add more is shown. */
const FEW_TILES = 4;

/** The installed mini-apps in the user's order. */
export default function AppsScreen({ navigation }: ScreenProps<'AppsScreen'>) {
  const { width } = useWindowDimensions();
  const { useSmallAppIcon, wallpaper } = useGlobalState().globalState;
  // The initialiser runs once, so the same grid object serves every render and the store
  // subscription below stays valid.
  const [grid] = useState(() => new AppGrid());
  const [isDeleting, setDeleting] = useState(false);
  // The popup is tied to updating being defined, not to its text, so an empty text would still
  // show it. It can only be dismissed while isDownloading is set; otherwise it gets no back
  // handler.
  const { isListed, tiles, needsUpdate, updating, isDownloading } = useStore(grid.state);
  // The constants are passed on unchanged because the tiles recognise the small size by identity.
  const size = useSmallAppIcon ? SMALL_TILE : NORMAL_TILE;
  // What show returns is handed on as the cleanup, which runs when the screen loses focus or goes
  // away.
  useFocusEffect(useCallback(() => grid.show(), [grid]));
  useBackPress(
    useCallback(() => {
      // Returns the value from before the change: true if this press ended the remove mode, false
      // if there was nothing to end and the press is free for normal navigation.
      setDeleting(false);
      return isDeleting;
    }, [isDeleting]),
  );

  const browse = () => navigation.navigate('BrowseAppsScreen', {});
  const press = (tile: MiniAppTile) => {
    // The cast only satisfies the type checker, as the name is known at run time only. The screen
    // that opens is the tile's own.
    if (!isDeleting && grid.canOpen(tile)) navigation.navigate(tile.screen as 'SettingsScreen');
  };
  return (
    <Screen picture={wallpaper ?? 'dark_bg.jpg'} cover={0.35}>
      <Header title={t('Apps')} onBack={navigation.goBack}>
        <IconButton
          icon={isDeleting ? 'ph:check-circle' : 'ph:minus-circle'}
          label={t(isDeleting ? 'Done' : 'Remove apps')}
          color={isDeleting ? colour.good : colour.danger}
          size={26}
          onPress={() => setDeleting(!isDeleting)}
        />
        <IconButton icon="ph:plus-circle" label={t('Browse Apps')} size={26} onPress={browse} />
      </Header>
      <Body contentContainerStyle={styles.grid}>
        <DragGrid
          makesRoom
          items={tiles}
          columns={Math.max(1, Math.floor(width / (size.width + GAP)))}
          rowHeight={size.height}
          keyOf={({ screen }) => screen}
          nameOf={({ name }) => t(name)}
          onRelease={(ordered) => grid.arrange(ordered)}
          last={isListed && tiles.length < FEW_TILES ? <BrowseTile size={size} onPress={browse} /> : null}
          render={(tile) => (
            <AppTile
              tile={tile}
              size={size}
              badge={
                isDeleting
                  ? 'remove'
                  : tile.paused
                    ? 'resume'
                    : needsUpdate.includes(tile.screen)
                      ? 'update'
                      : undefined
              }
              onPress={() => press(tile)}
              onBadge={{
                // Only one of these can be reached at a time. Remove mode wins over a paused
                // download, and that wins over a waiting update.
                remove: () => grid.disableApp(tile.screen),
                resume: () => grid.resume(tile),
                update: () => grid.updateApp(tile),
              }}
            />
          )}
        />
      </Body>
      <BusyPopup
        visible={updating !== undefined}
        way="Cancel"
        onBack={isDownloading ? () => grid.cancelUpdate() : undefined}
      >
        {updating ?? ''}
      </BusyPopup>
    </Screen>
  );
}

const styles = StyleSheet.create({ grid: { paddingTop: space.xl, paddingHorizontal: 0 } });
