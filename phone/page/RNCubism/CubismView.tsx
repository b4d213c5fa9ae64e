/*
 * Loads a Live2D model into a canvas, over an optional background picture, and ends it when the
 * view goes away or another model is chosen. Loading takes several asynchronous steps, so the
 * cleanup sets a flag that is checked before a late result is used or reported.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { phone } from '../../ports/phone.ts';
import type { CubismViewProps } from '../../ports/RNCubism.ts';
import type { CubismFigure } from './CubismFigure.ts';
import { loadCore } from './loadCore.ts';

/** The view "CubismView", which shows an animated Live2D figure. `RNCubism` controls it. */
export default function CubismView(props: CubismViewProps & ViewProps) {
  const { modelPath, modelDirectoryName, backgroundImagePath, onLoad, onError, ...rest } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const picture = useAddress(backgroundImagePath);
  // Keeps the newest callbacks outside the loading effect, so that a parent passing new functions
  // on every render doesn't reload the model.
  const told = useRef({ onLoad, onError });
  useEffect(() => {
    told.current = { onLoad, onError };
  }, [onLoad, onError]);

  useEffect(() => {
    let figure: CubismFigure | undefined;
    let isGone = false;
    const start = async (place: HTMLCanvasElement) => {
      await loadCore();
      // This module needs the core library when it is loaded.
      const { CubismFigure } = await import('./CubismFigure.ts');
      if (isGone) return;
      const loaded = await CubismFigure.load(place, phone.files, modelPath, modelDirectoryName);
      // The cleanup ran during loading and found no figure to end, so it must be ended here.
      if (isGone) return loaded.end();
      figure = loaded;
      told.current.onLoad?.();
    };
    if (canvas.current) {
      start(canvas.current).catch((error) => {
        if (!isGone) told.current.onError?.({ nativeEvent: { message: messageOf(error) } });
      });
    }
    return () => {
      isGone = true;
      figure?.end();
    };
  }, [modelPath, modelDirectoryName]);

  return (
    <View {...rest}>
      {picture ? <img src={picture} alt="" style={{ ...filling, objectFit: 'cover' }} /> : null}
      <canvas ref={canvas} aria-hidden style={filling} />
    </View>
  );
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/**
 * A canvas is a replaced element: without an explicit size, absolute positioning alone wouldn't
 * stretch it.
 */
const filling: CSSProperties = { ...(StyleSheet.absoluteFill as object), width: '100%', height: '100%' };

function useAddress(path: string): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    // Drops a late answer for an earlier path, which could otherwise replace the address of the
    // newer one.
    let isCurrent = true;
    const tell = (found?: string) => {
      if (isCurrent) setAddress(found);
    };
    if (path) phone.files.url(path).then(tell, () => tell());
    else tell();
    return () => {
      isCurrent = false;
    };
  }, [path]);
  return address;
}
