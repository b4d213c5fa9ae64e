import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { shine, tileColours } from '../../../design/theme.ts';
import { AppImage } from './AppImage.tsx';

interface Props {
  /** The `icon` of a mini-app, which is the name of an asset. */
  source?: string;
  /** A white icon on `colour`, for engines and features without a picture. */
  icon?: IconName;
  colour?: string;
  size?: number;
}

/** The icon of a mini-app, with a glow in its colour. */
export function AppIcon({ source, icon, colour = tileColours.blue, size = 100 }: Props) {
  const shape = { width: size, height: size, borderRadius: size * 0.28 };
  if (!source) {
    const light = `linear-gradient(155deg, ${shine(0.32)}, ${shine(0)} 60%)`;
    const glow = `0 ${size * 0.08}px ${size * 0.26}px -${size * 0.06}px ${colour}`;
    const fill = { backgroundColor: colour, backgroundImage: light, boxShadow: glow };
    return (
      <View style={[styles.middle, shape, fill]}>
        <Icon name={icon ?? 'ph:puzzle-piece-fill'} size={size * 0.5} />
      </View>
    );
  }
  return (
    <View style={shape}>
      <AppImage
        source={source}
        style={[
          styles.glow,
          { inset: size * 0.08, top: size * 0.16, bottom: -size * 0.02, filter: `blur(${size * 0.1}px)` },
        ]}
      />
      <AppImage source={source} style={[shape, styles.clear]} />
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { alignItems: 'center', justifyContent: 'center' },
  clear: { backgroundColor: 'transparent' },
  glow: { position: 'absolute', backgroundColor: 'transparent', opacity: 0.9, overflow: 'visible' },
});
