import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { shareReplLog } from '../../services/chat/turns/shareReplLog.ts';
import type { DrawerEntry } from '../../services/history/DrawerEntry.ts';
import { readCacheSize } from '../../services/history/storedChats.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { shownAddress } from '../../services/utils/paths.ts';

const INTERNAL = ['attached', 'sharedMarks'];

/** Details of a chat, such as its engine. */
export function ChatDetails({ entry, onClose }: { entry: DrawerEntry; onClose: () => void }) {
  const [size, setSize] = useState<number>();
  useEffect(() => {
    readCacheSize(entry.sessionId).then(setSize, console.error);
  }, [entry]);
  return (
    <Dialog
      title={t('Chat Details')}
      icon="ph:info"
      onClose={onClose}
      actions={
        <Button kind="quiet" share icon="ph:share-network" onPress={() => shareReplLog(entry.sessionId)}>
          {t('Share Debug Logs')}
        </Button>
      }
    >
      <View style={styles.facts}>
        <Fact name={t('Cache file size:')} value={size === undefined ? '' : formatBytes(size)} />
        {Object.entries(entry.metaData ?? {})
          .filter(([key]) => !INTERNAL.includes(key))
          .map(([key, value]) => (
            <Fact
              key={key}
              name={`${key}:`}
              value={typeof value === 'object' ? JSON.stringify(value) : shownAddress(String(value))}
            />
          ))}
      </View>
    </Dialog>
  );
}

const Fact = ({ name, value }: { name: string; value: string }) => (
  <Text as="note" selectable style={styles.fact}>
    <Text as="note">{name}</Text> {value}
  </Text>
);

const styles = StyleSheet.create({
  facts: { gap: space.s },
  fact: { color: colour.text, overflowWrap: 'anywhere' },
});
