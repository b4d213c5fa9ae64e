import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { RingDrawing } from './RingDrawing.web.tsx';

interface Props {
  /** 0 to 1. */
  share: number;
  size?: number;
  width?: number;
  /** Label for screen readers. */
  label?: string;
  /** Content in the centre, such as an icon. */
  children?: ReactNode;
}

/** A progress ring. */
export function Ring({ share, size = 25, width = 3, label, children }: Props) {
  const filled = Math.min(Math.max(share, 0), 1);
  return (
    <View
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(filled * 100)}
      style={[styles.ring, { width: size, height: size }]}
    >
      <RingDrawing share={filled} size={size} width={width} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ ring: { alignItems: 'center', justifyContent: 'center' } });
