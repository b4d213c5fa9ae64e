/*
 * Lays the app list out as a grid of icons with names and puts two special states into it. The
 * list is the app's own, while the states are picked by position: the sixth tile shows a download
 * under way and the fifth an update badge. There is no state, so the page draws the same each
 * time.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppIcon } from '../../../app/components/AppIcon.tsx';
import { Header } from '../../../app/components/Header.tsx';
import { IconButton } from '../../../app/components/IconButton.tsx';
import { Press } from '../../../app/components/Press.tsx';
import { Ring } from '../../../app/components/Ring.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, radius, space } from '../../../app/components/theme.ts';
import { VEYRA_APPS } from '../../../app/models/apps/VEYRA_APPS.ts';

/**
 * The positions count from 0, so a change in the order of the list moves the ring and the badge to
 * other apps, and a list of five has no ring. Both sit in the inner View with the icon, which
 * makes them line up with the icon and not with the whole tile.
 */
export const Apps = () => (
  <Screen picture="characters/veyra_bg.jpg">
    <Header title="Apps" onBack={() => {}}>
      <IconButton icon="ph:minus-circle" label="Remove apps" color={colour.danger} size={26} />
      <IconButton icon="ph:plus-circle" label="Browse apps" size={26} />
    </Header>
    <ScrollView contentContainerStyle={styles.grid}>
      {VEYRA_APPS.map(({ name, icon, screen }, i) => (
        <Press key={screen} style={styles.tile}>
          <View>
            <AppIcon source={icon} />
            {i === 5 ? (
              <View style={styles.loading}>
                <Ring share={0.64} size={84} width={5} label={`Download of ${name}`} />
              </View>
            ) : null}
            {i === 4 ? (
              <IconButton
                icon="ph:cloud-arrow-down-fill"
                label={`Update ${name}`}
                size={20}
                reach={5}
                style={styles.update}
              />
            ) : null}
          </View>
          <Text as="label" boxed style={styles.name}>
            {name}
          </Text>
        </Press>
      ))}
    </ScrollView>
  </Screen>
);

/**
 * Tiles have a fixed width and the free space is shared evenly: a grid 360 wide fits two tiles of
 * 150 and leaves three gaps of 20. The badge's negative offsets push it 10 past the icon's top
 * left corner, and its border in the background colour sets it apart from the icon.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-evenly', paddingTop: space.xl },
  tile: { width: 150, height: 200, alignItems: 'center', gap: space.m, paddingTop: space.m },
  name: { textAlign: 'center' },
  loading: {
    ...StyleSheet.absoluteFill,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  update: {
    position: 'absolute',
    top: -10,
    left: -10,
    width: 34,
    height: 34,
    borderRadius: radius.full,
    borderWidth: 3,
    borderColor: colour.background,
    backgroundColor: colour.primary,
  },
});
