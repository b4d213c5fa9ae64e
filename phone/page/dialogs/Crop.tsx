import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { PanResponder, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../../design/translation.ts';
import { type Cut, pictureFile } from './pictureFile.ts';

interface Props {
  file: File;
  picture: ImageBitmap;
  onDone(cropped: File | null): void;
}

const LARGEST_ZOOM = 4;

/** Lets the user take the whole picture, or drag and zoom to cut out a square. */
export function Crop({ file, picture, onDone }: Props) {
  const side = Math.min(useWindowDimensions().width * 0.85 - 2 * space.xl - 2, 360);
  const [isCut, setIsCut] = useState(false);
  const [zoom, setZoom] = useState(1);
  /** The middle of the square, as a share of the picture. */
  const [middle, setMiddle] = useState({ x: 0.5, y: 0.5 });
  const cut = cutOf(picture, middle, zoom);
  const scale = side / cut.width;

  const latest = useRef({ cut, scale });
  latest.current = { cut, scale };
  const [{ panHandlers }] = useState(() => {
    let from = middle;
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onPanResponderGrant: () => {
        const { x, y, width, height } = latest.current.cut;
        from = { x: (x + width / 2) / picture.width, y: (y + height / 2) / picture.height };
      },
      onPanResponderMove: (_, { dx, dy }) => {
        const step = (distance: number, whole: number) => distance / latest.current.scale / whole;
        setMiddle({ x: from.x - step(dx, picture.width), y: from.y - step(dy, picture.height) });
      },
    });
  });
  const address = useObjectUrl(file);

  const use = async () => {
    if (!isCut) return onDone(file);
    onDone(await pictureFile(picture, cut, file.name, file.type));
  };
  return (
    <Dialog
      title={t('Picture')}
      onClose={() => onDone(null)}
      actions={
        <>
          <Button share kind="quiet" onPress={() => onDone(null)}>
            {t('Cancel')}
          </Button>
          <Button share kind="quiet" onPress={() => setIsCut(!isCut)}>
            {isCut ? t('Whole') : t('Crop')}
          </Button>
          <Button share onPress={use}>
            {t('Use')}
          </Button>
        </>
      }
    >
      {isCut ? (
        <>
          <View {...panHandlers} style={[styles.square, { width: side, height: side }]}>
            <img
              src={address}
              alt=""
              draggable={false}
              style={{
                position: 'absolute',
                cursor: 'move',
                left: -cut.x * scale,
                top: -cut.y * scale,
                width: picture.width * scale,
                height: picture.height * scale,
              }}
            />
          </View>
          <input
            type="range"
            aria-label={t('Zoom')}
            min={1}
            max={LARGEST_ZOOM}
            step={0.01}
            value={zoom}
            onChange={(event) => setZoom(Number(event.target.value))}
            style={{ width: side, margin: '12px auto 0', ...filledTo((zoom - 1) / (LARGEST_ZOOM - 1)) }}
          />
        </>
      ) : (
        <img src={address} alt="" style={{ ...whole, maxWidth: side, maxHeight: side }} />
      )}
    </Dialog>
  );
}

const filledTo = (share: number) => ({ '--share': `${share * 100}%` }) as CSSProperties;
const whole: CSSProperties = { alignSelf: 'center', marginTop: space.s, borderRadius: radius.m };

/** The square around the wanted middle that lies wholly inside the picture. */
export function cutOf(picture: { width: number; height: number }, middle: { x: number; y: number }, zoom: number): Cut {
  const size = Math.min(picture.width, picture.height) / zoom;
  const start = (share: number, whole: number) => Math.min(Math.max(share * whole - size / 2, 0), whole - size);
  return { x: start(middle.x, picture.width), y: start(middle.y, picture.height), width: size, height: size };
}

function useObjectUrl(file: File): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(file);
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return address;
}

const styles = StyleSheet.create({
  square: {
    alignSelf: 'center',
    marginTop: space.s,
    overflow: 'hidden',
    borderRadius: radius.m,
    backgroundColor: colour.black,
    touchAction: 'none',
  },
});
