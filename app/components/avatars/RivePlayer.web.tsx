import { type CSSProperties, useEffect, useRef } from 'react';
import { View, type ViewProps } from 'react-native';
import type { RiveRef } from '../../services/avatars/RiveAnimations.ts';
import { useImageAddress } from '../pictures/imageAddress.ts';
import { RiveFigure } from './riveFigure.web.ts';

interface Props extends ViewProps {
  /** Name of an asset, or a stored path. */
  source: string;
  fit: 'cover';
  /** Called when an animation starts. The returned function is called when it is removed. */
  onPlayer: (player: RiveRef) => () => void;
}

/** Plays a Rive animation with its state machine. */
export function RivePlayer({ source, fit, onPlayer, ...rest }: Props) {
  const { address } = useImageAddress(source);
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (!address || !canvas.current) return;
    const figure = new RiveFigure(canvas.current, address, fit);
    const forget = onPlayer(figure);
    const size = new ResizeObserver(() => figure.resize());
    const view = new IntersectionObserver(([seen]) => figure.rest(!seen?.isIntersecting));
    size.observe(canvas.current);
    view.observe(canvas.current);
    return () => {
      size.disconnect();
      view.disconnect();
      forget();
      figure.end();
    };
  }, [address, fit, onPlayer]);
  return (
    <View {...rest}>
      <canvas ref={canvas} aria-hidden style={filling} />
    </View>
  );
}

const filling: CSSProperties = { width: '100%', height: '100%' };
