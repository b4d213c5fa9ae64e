import { useState } from 'react';
import { FlatList, Modal, StyleSheet, useWindowDimensions, View } from 'react-native';
import { IconButton } from '../controls/IconButton.tsx';
import { AppImage } from '../pictures/AppImage.tsx';
import { Text } from '../text/Text.tsx';
import { colour } from '../theme/theme.ts';

interface Props {
  /** As for `AppImage`. */
  sources: readonly string[];
  /** The picture to open at; null closes the viewer. */
  index: number | null;
  onClose: () => void;
  /** Buttons for the picture on show. */
  actions?: (source: string) => React.ReactNode;
}

/** Pictures over the whole screen, one swipe apart. */
export function ImageViewer({ sources, index, onClose, actions }: Props) {
  return (
    <Modal visible={index !== null} animationType="fade" onRequestClose={onClose} aria-label="Pictures">
      {index === null ? null : <Pages sources={sources} first={index} onClose={onClose} actions={actions} />}
    </Modal>
  );
}

function Pages({ sources, first, onClose, actions }: Omit<Props, 'index'> & { first: number }) {
  const { width, height } = useWindowDimensions();
  const [at, setAt] = useState(first);
  const shown = sources[at];
  return (
    <View style={styles.black}>
      <FlatList
        horizontal
        pagingEnabled
        data={sources}
        keyExtractor={(source, i) => `${i} ${source}`}
        initialScrollIndex={first}
        getItemLayout={(_, i) => ({ length: width, offset: width * i, index: i })}
        onScroll={(event) => setAt(Math.round(event.nativeEvent.contentOffset.x / width))}
        scrollEventThrottle={50}
        renderItem={({ item, index }) => (
          <AppImage
            source={item}
            fit="contain"
            label={`Picture ${index + 1} of ${sources.length}`}
            style={[styles.picture, { width, height }]}
          />
        )}
      />
      {sources.length > 1 ? (
        <Text as="small" style={styles.count}>
          {at + 1} / {sources.length}
        </Text>
      ) : null}
      <IconButton icon="ph:x" label="Close picture" backed onPress={onClose} style={styles.close} />
      {actions && shown ? <View style={styles.actions}>{actions(shown)}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  black: { flex: 1, backgroundColor: colour.black },
  picture: { backgroundColor: 'transparent' },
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
