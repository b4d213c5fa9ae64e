import { colour } from '../../../design/theme.ts';

export function RingDrawing({ share, size, width }: { share: number; size: number; width: number }) {
  const r = (size - width) / 2;
  const length = 2 * Math.PI * r;
  const round = { cx: size / 2, cy: size / 2, r, fill: 'none', strokeWidth: width };
  return (
    <svg aria-hidden width={size} height={size} style={{ position: 'absolute', inset: 0, transform: 'rotate(-90deg)' }}>
      <circle {...round} stroke={colour.track} />
      <circle
        {...round}
        stroke={colour.primary}
        strokeLinecap={share > 0 ? 'round' : 'butt'}
        strokeDasharray={`${length * share} ${length}`}
        style={{ transition: 'stroke-dasharray 200ms linear' }}
      />
    </svg>
  );
}
