import { useEffect, useRef } from 'react';
import { Modal, StyleSheet, View } from 'react-native';
import { CloseButton } from '../../../design/CloseButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, radius, shine, space } from '../../../design/theme.ts';
import { t } from '../../../design/translation.ts';
import { pictureFile } from './pictureFile.ts';

interface Props {
  stream: MediaStream;
  onTake(photo: File | null): void;
}

export function Camera({ stream, onTake }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    if (video.current) video.current.srcObject = stream;
  }, [stream]);

  const take = async () => {
    const { current } = video;
    if (!current?.videoWidth) return;
    const { videoWidth: width, videoHeight: height } = current;
    onTake(await pictureFile(current, { x: 0, y: 0, width, height }, 'photo.jpg', 'image/jpeg'));
  };
  return (
    <Modal animationType="fade" onRequestClose={() => onTake(null)} aria-label={t('Camera')}>
      <View style={styles.room}>
        <video ref={video} autoPlay playsInline muted style={{ width: '100%', height: '100%', objectFit: 'contain' }} />
        <CloseButton style={styles.close} onPress={() => onTake(null)} />
        <Press aria-label={t('Take Photo')} style={styles.shutter} onPress={take} />
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  room: { flex: 1, backgroundColor: colour.black },
  close: { position: 'absolute', top: space.l, right: space.l },
  shutter: {
    position: 'absolute',
    bottom: 32,
    alignSelf: 'center',
    width: 72,
    height: 72,
    borderRadius: radius.full,
    borderWidth: 5,
    borderColor: shine(0.5),
    backgroundColor: colour.text,
  },
});
