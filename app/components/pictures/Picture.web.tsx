import { type CSSProperties, memo } from 'react';
import { motion } from '../theme/theme.ts';

export interface PictureSize {
  width: number;
  height: number;
}

interface Props {
  address: string;
  /** What it shows; "" for a mere ornament. */
  alt: string;
  fit: 'cover' | 'contain';
  /** Which part stays when the box is narrower than the picture: "80%" keeps the right. */
  focus?: string;
  onLoad?: (size: PictureSize) => void;
  onError?: () => void;
}

const fill: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  opacity: 0,
  transition: `opacity ${motion.fade}ms ease-out`,
};

/** One plain element, which the browser loads and decodes off the main thread. It fades in unless it was there already. */
export const Picture = memo(function Picture({ address, alt, fit, focus, onLoad, onError }: Props) {
  return (
    <img
      ref={(image) => {
        if (image?.complete && image.naturalWidth > 0) Object.assign(image.style, { transition: 'none', opacity: '1' });
      }}
      src={address}
      alt={alt}
      draggable={false}
      decoding="async"
      style={{ ...fill, objectFit: fit, objectPosition: focus }}
      onLoad={(event) => {
        const { style, naturalWidth, naturalHeight } = event.currentTarget;
        style.opacity = '1';
        onLoad?.({ width: naturalWidth, height: naturalHeight });
      }}
      onError={onError}
    />
  );
});
