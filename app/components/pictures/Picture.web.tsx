import { type CSSProperties, memo } from 'react';
import { motion } from '../../../design/theme.ts';

export interface PictureSize {
  width: number;
  height: number;
}

interface Props {
  address: string;
  /** Description; "" if the picture is only decoration. */
  alt: string;
  fit: 'cover' | 'contain';
  /** Visible part if the picture is cropped. "80%" shows the right side. */
  focus?: string;
  /** Behind the transparent parts. */
  ground?: string;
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

/** An `img` element, which the browser decodes outside the main thread. It fades in, unless it is in the cache. */
export const Picture = memo(function Picture({ address, alt, fit, focus, ground, onLoad, onError }: Props) {
  return (
    <img
      ref={(image) => {
        if (image?.complete && image.naturalWidth > 0) Object.assign(image.style, { transition: 'none', opacity: '1' });
      }}
      src={address}
      alt={alt}
      draggable={false}
      decoding="async"
      style={{ ...fill, objectFit: fit, objectPosition: focus, backgroundColor: ground }}
      onLoad={(event) => {
        const { style, naturalWidth, naturalHeight } = event.currentTarget;
        style.opacity = '1';
        onLoad?.({ width: naturalWidth, height: naturalHeight });
      }}
      onError={onError}
    />
  );
});
