import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewProps, type ViewStyle } from 'react-native';
import { colour } from '../../../design/theme.ts';
import { useImageAddress } from './imageAddress.ts';
import { Picture, type PictureSize } from './Picture.web.tsx';

export interface AppImageProps extends Omit<ViewProps, 'style' | 'children'> {
  /** Name of an asset ("characters/veyra.png"), a stored path ("/documents/…", "file://…") or a web address. */
  source: string | null | undefined;
  /** Shown if there is no picture, or it can't be loaded. */
  fallback?: string;
  /** Description for screen readers. Without it, they ignore the picture. */
  label?: string;
  fit?: 'cover' | 'contain';
  /** Visible part if the picture is cropped. "80%" shows the right side, "50% 0%" the top. */
  focus?: string;
  /** Colour behind the transparent parts of a picture that may be dark or bright. */
  ground?: string;
  /** Required length of the shorter side in pixels. In lists, large stored pictures are scaled down to it. */
  side?: number;
  /** Must set the size. Add `backgroundColor: 'transparent'` for transparent pictures. */
  style?: StyleProp<ViewStyle>;
  onLoad?: (size: PictureSize) => void;
  onError?: () => void;
}

export function AppImage(props: AppImageProps) {
  const { source, fallback, label = '', fit = 'cover', focus, ground, side, style, onLoad, onError, ...rest } = props;
  const wanted = useImageAddress(source, side);
  const spare = useImageAddress(fallback);
  const [broken, setBroken] = useState<string>();
  const fails = wanted.missing || (wanted.address !== undefined && wanted.address === broken);
  const address = fails ? spare.address : wanted.address;
  return (
    <View {...rest} style={[styles.box, style]}>
      {address ? (
        <Picture
          key={address}
          address={address}
          alt={label}
          fit={fit}
          focus={focus}
          ground={ground}
          onLoad={onLoad}
          onError={() => {
            if (!fails) setBroken(wanted.address);
            onError?.();
          }}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ box: { backgroundColor: colour.secondaryBg, overflow: 'hidden' } });
