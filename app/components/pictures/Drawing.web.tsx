import { memo } from 'react';
import { drawings } from './drawings.ts';

interface Props {
  name: string;
  size: number;
  color: string;
}

/** One element for each glyph: lists show hundreds of them. */
export const Drawing = memo(function Drawing({ name, size, color }: Props) {
  const [body, width, height] = drawings[name] ?? ['', 24, 24];
  return (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox={`0 0 ${width} ${height}`}
      style={{ color, display: 'block', flexShrink: 0 }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: drawings that the build took from the icon packages.
      dangerouslySetInnerHTML={{ __html: body }}
    />
  );
});
