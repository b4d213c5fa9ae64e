/*
 * Shows the choice of a use case with the features that belong to it, and asks before a download.
 * Pressing Select sets one flag that opens the dialog, and every way out of the dialog clears it.
 * The feature rows come from the app's own list, but their progress is made up by position. Sizes
 * are fixed texts, not sums over the list.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppIcon } from '../../../app/components/AppIcon.tsx';
import { AppImage } from '../../../app/components/AppImage.tsx';
import { Button } from '../../../app/components/Button.tsx';
import { CircularDownloadProgress } from '../../../app/components/CircularDownloadProgress.tsx';
import { Cover } from '../../../app/components/Cover.tsx';
import { Dialog } from '../../../app/components/Dialog.tsx';
import { Icon } from '../../../app/components/Icon.tsx';
import { ListRow } from '../../../app/components/ListRow.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, onPicture, space } from '../../../app/components/theme.ts';
import { VEYRA_APPS } from '../../../app/models/apps/VEYRA_APPS.ts';

/**
 * Progress for the first four rows, in percent: no status, just begun, part way and complete. Rows
 * past the end read undefined and look like the first one.
 */
const states = [undefined, 0, 34, 100];

/**
 * The test against undefined matters, since 0 is a real progress: row 1 gets a status with 0
 * percent, while row 0 gets none. A plain truth test would make the two look alike. The slice
 * takes positions 11 to 18, at most eight apps, and a shorter list just gives fewer rows.
 */
export function FirstRun() {
  const [asks, setAsks] = useState(false);
  // Serves Cancel, Download and the dialog's own close alike, so no download starts here.
  const done = () => setAsks(false);
  return (
    <Screen picture="use-cases/friend.webp" cover={0.85}>
      <Text as="display" style={styles.heading}>
        How would you like to use Veyra?
      </Text>
      <View style={styles.card}>
        <AppImage source="use-cases/friend.webp" style={StyleSheet.absoluteFill} />
        <Cover opacity={0.7} />
        <View style={styles.title}>
          <Icon name="ic:round-favorite" size={32} color="#FF7E5F" />
          <Text as="display">Friend</Text>
        </View>
        <Text style={[onPicture, { flex: 1 }]}>- Veyra is more conversational and friendly</Text>
        <Button onPress={() => setAsks(true)}>Select</Button>
      </View>
      <View style={styles.head}>
        <Text as="heading">Enabled Features</Text>
        <Text as="small">3.19 GB</Text>
      </View>
      <ScrollView contentContainerStyle={styles.parts}>
        {VEYRA_APPS.slice(11, 19).map((app, i) => (
          <ListRow
            key={app.screen}
            picture={<AppIcon source={app.icon} size={42} />}
            title={app.name}
            aside={app.additional_download_bytes ? '199.23 MB' : undefined}
            text={app.tagline}
          >
            <CircularDownloadProgress
              status={states[i] === undefined ? undefined : { downloadedPercentage: states[i], installing: false }}
            />
          </ListRow>
        ))}
      </ScrollView>
      <Dialog
        title="Additional download required"
        visible={asks}
        onClose={done}
        actions={
          <>
            <Button kind="quiet" share onPress={done}>
              Cancel
            </Button>
            <Button share onPress={done}>
              Download
            </Button>
          </>
        }
      >
        3.19 GB of additional data will be downloaded.
      </Dialog>
    </Screen>
  );
}

/**
 * The hidden overflow cuts the picture and its cover to the card's round corners. Both are drawn
 * before the title and so lie beneath it. The description takes the free height with flex 1, which
 * keeps the button at the bottom of the card's minimum height.
 */
const styles = StyleSheet.create({
  heading: { textAlign: 'center', marginTop: 36, marginHorizontal: 40, marginBottom: space.l },
  card: {
    minHeight: 260,
    marginHorizontal: 56,
    padding: space.l,
    gap: space.m,
    borderRadius: 28,
    borderWidth: 1,
    borderColor: colour.tintLine,
    overflow: 'hidden',
  },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  head: { flexDirection: 'row', alignItems: 'baseline', gap: space.s, margin: space.xl, marginBottom: space.m },
  parts: { gap: 14, paddingHorizontal: space.xl, paddingBottom: 30 },
});
