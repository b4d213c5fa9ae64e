/*
 * Shows a list of pictures as full-screen pages, starting at a given index. `ImageViewer` opens
 * and closes the modal, `Pages` follows the scroll position to know the current picture, and
 * `Page` fits one picture into the window. The buttons act on the current picture, while a long
 * press acts on the page under the finger; both ways end in the same share and save functions.
 */
import { useState } from 'react';
import { FlatList, Modal, Pressable, StyleSheet, useWindowDimensions, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, motion } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { ask } from '../../services/utils/alerts.ts';
import { lastPart } from '../../services/utils/paths.ts';
import { saveToChosenFolder, shareFile } from '../../services/utils/savedFiles.ts';
import { AppImage } from '../pictures/AppImage.tsx';
import type { PictureSize } from '../pictures/Picture.web.tsx';
import { useFullWindow } from './useFullWindow.web.ts';

interface Props {
  /** As for `AppImage`. */
  sources: readonly string[];
  /** Index of the first visible picture; null closes the viewer. */
  index: number | null;
  /**
   * The owner has to set `index` to null here, because visibility depends on nothing else.
   */
  onClose: () => void;
}

/** Shows stored pictures in full screen. The user can swipe between them, share and save them. */
export function ImageViewer({ sources, index, onClose }: Props) {
  // Called while closed too: the change to false runs the hook's cleanup, which gives the frame
  // its former size.
  useFullWindow(index !== null);
  // `Pages` is mounted only while an index is set, so each opening starts with fresh state. A
  // different index during viewing doesn't move the pages, since `first` is read only at mounting.
  return (
    <Modal visible={index !== null} animationType="fade" onRequestClose={onClose} aria-label={t('Pictures')}>
      {index === null ? null : <Pages sources={sources} first={index} onClose={onClose} />}
    </Modal>
  );
}

function Pages({ sources, first, onClose }: Omit<Props, 'index'> & { first: number }) {
  const { width } = useWindowDimensions();
  // Follows the scroll offset, rounded to the nearest page: at a width of 400, an offset of 790
  // gives 1.975, so index 2, shown as 3 in the counter. It also lives outside the list, so a list
  // recreated for a new width can start at the same picture. `getItemLayout` lets it jump there
  // without measuring the pages before it.
  const [at, setAt] = useState(first);
  // Undefined for an empty list or an index past its end; the share and save buttons are then left
  // out.
  const shown = sources[at];
  return (
    <View style={styles.black}>
      <FlatList
        // Turned, the viewer begins anew with the same picture.
        key={width}
        horizontal
        pagingEnabled
        data={sources}
        keyExtractor={(source, i) => `${i} ${source}`}
        initialScrollIndex={at}
        getItemLayout={(_, i) => ({ length: width, offset: width * i, index: i })}
        onScroll={(event) => setAt(Math.round(event.nativeEvent.contentOffset.x / width))}
        scrollEventThrottle={50}
        renderItem={({ item, index }) => (
          <Page
            source={item}
            label={t('Picture {{number}} of {{count}}', { number: index + 1, count: sources.length })}
          />
        )}
      />
      {sources.length > 1 ? (
        <Text as="small" style={styles.count}>
          {at + 1} / {sources.length}
        </Text>
      ) : null}
      <IconButton icon="ph:x" label="Close picture" hasBackground onPress={onClose} style={styles.close} />
      {shown ? (
        <View style={styles.actions}>
          <IconButton icon="ph:share-network" label="Share" hasBackground onPress={() => shareFile(shown)} />
          <IconButton icon="ph:floppy-disk" label="Save" hasBackground onPress={() => save(shown)} />
        </View>
      ) : null}
    </View>
  );
}

/** A picture as large as the window allows. */
function Page({ source, label }: { source: string; label: string }) {
  const { width, height } = useWindowDimensions();
  // Unknown until the picture has loaded. Until then the image fills the page with a transparent
  // background.
  const [size, setSize] = useState<PictureSize>();
  // The smaller ratio makes the whole picture fit: 1000 × 500 in a window of 400 × 800 gives
  // min(0.4, 1.6) = 0.4, so 400 × 200. Small pictures are enlarged in the same way. As the image
  // gets exactly this size, its grey background doesn't extend beyond the picture.
  const scale = size && Math.min(width / size.width, height / size.height);
  return (
    <Pressable onLongPress={() => void offer(source)} style={[styles.page, { width, height }]}>
      <AppImage
        source={source}
        fit="contain"
        label={label}
        onLoad={setSize}
        style={scale ? [styles.picture, { width: size.width * scale, height: size.height * scale }] : styles.loading}
      />
    </Pressable>
  );
}

const save = (picture: string) => saveToChosenFolder(picture, lastPart(picture), 'File saved successfully!', false);

/**
 * `ask` gives the index of the pressed button, so the numbers below have to follow the order of
 * this array. Cancel, at index 2, matches neither and nothing happens.
 */
async function offer(picture: string): Promise<void> {
  const pressed = await ask('Share image', 'Choose where to save your image', [
    { text: 'Share' },
    { text: 'Save' },
    { text: 'Cancel', style: 'cancel' },
  ]);
  if (pressed === 0) await shareFile(picture);
  if (pressed === 1) await save(picture);
}

const styles = StyleSheet.create({
  black: { flex: 1, backgroundColor: colour.black },
  page: { alignItems: 'center', justifyContent: 'center' },
  loading: { width: '100%', height: '100%', backgroundColor: 'transparent' },
  // Shows transparent pictures, whether they are dark or bright. It appears after the picture.
  picture: {
    backgroundColor: colour.greyLine,
    transitionProperty: 'background-color',
    transitionDelay: `${motion.fade}ms`,
  },
  close: { position: 'absolute', top: 12, right: 12 },
  count: { position: 'absolute', top: 26, alignSelf: 'center' },
  actions: {
    position: 'absolute',
    bottom: 25,
    left: 0,
    right: 0,
    flexDirection: 'row',
    justifyContent: 'center',
    gap: 12,
  },
});
