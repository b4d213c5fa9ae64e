/*
 * Lists the downloads in the shared store as cards, each with its progress and a cancel button,
 * and takes no space when there are none. The store supplies the numbers and the `cancel`
 * function, so this component keeps no state.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { folderDownloads } from '../../services/downloads/FolderDownloads.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { Card } from '../layout/Card.tsx';
import { Ring } from '../pictures/Ring.tsx';

/**
 * Shared by ring and spinner, so the title doesn't shift when one replaces the other.
 */
const SIZE = 32;

/** Shows running downloads at the bottom of a screen. */
export function RunningDownloads() {
  // Selects only this array, so other changes in the store don't render the cards again.
  const running = useStore(folderDownloads.state, (state) => state.running);
  if (!running.length) return null;
  return (
    <View style={styles.place}>
      {running.map(({ archive, title, done, total, isUnpacking, cancel }) => {
        // Without a known total, only the received amount is shown, and the card keeps its
        // spinner, as a share can't be calculated. With 5 MB of 20 MB, the ring shows 0.25.
        const amount = total ? `${formatBytes(done)} / ${formatBytes(total)}` : formatBytes(done);
        const progress = done ? `${t('Downloading model:')} ${amount}...` : t('Downloading model...');
        // `archive` is the key, so it has to be unique among the running downloads.
        return (
          <Card
            key={archive}
            lead={
              done && total && !isUnpacking ? (
                <Ring share={done / total} size={SIZE} label={title} />
              ) : (
                <ActivityIndicator size={SIZE} color={colour.primary} />
              )
            }
            title={title}
            detail={isUnpacking ? t('Extracting data...') : progress}
            end={<IconButton icon="ph:x" label={`${t('Cancel')}: ${title}`} size={20} onPress={cancel} />}
          />
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { gap: space.s, paddingHorizontal: space.l, paddingVertical: space.m },
});
