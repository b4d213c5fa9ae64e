import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewProps, type ViewStyle } from 'react-native';
import { colour } from '../theme/theme.ts';
import { useImageAddress } from './imageAddress.ts';
import { Picture, type PictureSize } from './Picture.web.tsx';

export interface AppImageProps extends Omit<ViewProps, 'style' | 'children'> {
  /** An asset's name ("characters/veyra.png"), a stored path ("/documents/…", "file://…") or a web address. */
  source: string | null | undefined;
  /** Shown when there is no picture, or when it can't be loaded. */
  fallback?: string;
  /** What it shows, for screen readers; without it the picture is an ornament. */
  label?: string;
  fit?: 'cover' | 'contain';
  /** Which part stays when the box is narrower than the picture: "80%" keeps the right, "50% 0%" the top. */
  focus?: string;
  /** For lists: how long the shorter side of a stored picture needs to be, so that a large one costs no more. */
  side?: number;
  /** Gives the box its size. Add `backgroundColor: 'transparent'` for pictures with holes. */
  style?: StyleProp<ViewStyle>;
  onLoad?: (size: PictureSize) => void;
  onError?: () => void;
}

export function AppImage(props: AppImageProps) {
  const { source, fallback, label = '', fit = 'cover', focus, side, style, onLoad, onError, ...rest } = props;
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
