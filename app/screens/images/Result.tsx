/*
 * Shows one picture at its own proportions, opens it in a viewer on a press, and hands saving and
 * sharing to the studio, which is called without the picture.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Press } from '../../../design/Press.tsx';
import { radius, space } from '../../../design/theme.ts';
import { ImageViewer } from '../../components/overlays/ImageViewer.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import { studio } from '../../services/imagegen/studio/PictureStudio.ts';

const WIDTH = 300;

interface Props {
  picture: string;
  /** Called when the layout is complete. */
  onShown: () => void;
}

/** The finished picture with its actions. */
export function Result({ picture, onShown }: Props) {
  // Starts as a square of 300 by 300, until the size of the picture is known.
  const [height, setHeight] = useState(WIDTH);
  // Only the viewer depends on this: index 0 opens the single source, null keeps it closed.
  const [isOpen, setOpen] = useState(false);
  return (
    <View style={styles.parts}>
      <Press aria-label={t('Open picture')} onPress={() => setOpen(true)} style={styles.middle}>
        <AppImage
          source={picture}
          onLoad={(size) => {
            // Keeps the proportions at the fixed width: a picture of 512 by 768 gets 300 * 768 /
            // 512 = 450.
            setHeight((WIDTH * size.height) / size.width);
            // Comes after the height is set, so that the owner can scroll to the new end once that
            // is laid out.
            onShown();
          }}
          style={[styles.picture, { height }]}
        />
      </Press>
      <View style={styles.buttons}>
        <Button share kind="quiet" icon="ph:download-simple" onPress={() => void studio.saveToAlbum()}>
          {t('Save to Album')}
        </Button>
        <Button share kind="quiet" icon="ph:share-network" onPress={() => void studio.shareImage()}>
          {t('Share')}
        </Button>
      </View>
      <ImageViewer sources={[picture]} index={isOpen ? 0 : null} onClose={() => setOpen(false)} />
    </View>
  );
}

const styles = StyleSheet.create({
  parts: { gap: space.m },
  middle: { alignSelf: 'center', maxWidth: '100%' },
  picture: { width: WIDTH, maxWidth: '100%', borderRadius: radius.l },
  buttons: { flexDirection: 'row', gap: space.m },
});
