import { memo } from 'react';
import { drawings } from './drawings.ts';

interface Props {
  name: string;
  size: number;
  color: string;
}

/** Uses only one element, because lists contain hundreds of icons. */
export const IconDrawing = memo(function IconDrawing({ name, size, color }: Props) {
  const [body, width, height] = drawings[name] ?? ['', 24, 24];
  return (
    <svg
      aria-hidden
      width={size}
      height={size}
      viewBox={`0 0 ${width} ${height}`}
      style={{ color, display: 'block', flexShrink: 0 }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the build has taken the drawings from the icon packages.
      dangerouslySetInnerHTML={{ __html: body }}
    />
  );
});
