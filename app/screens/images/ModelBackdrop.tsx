import { Animated, StyleSheet, View } from 'react-native';
import { shade } from '../../../design/theme.ts';
import { DarkOverlay } from '../../components/pictures/DarkOverlay.tsx';
import { FadeInImageBackground } from '../../components/pictures/FadeInImageBackground.tsx';

interface Props {
  picture: string;
  /** Scroll position of the form. */
  scrolled: Animated.Value;
}

const GONE_AT = 240;

/**
 * The picture of the model at the top, and its blurred colours behind the screen. Both disappear when the user scrolls.
 */
export const ModelBackdrop = ({ picture, scrolled }: Props) => (
  <>
    <View style={styles.behind}>
      <View style={styles.glow}>
        <FadeInImageBackground source={picture} />
      </View>
    </View>
    <DarkOverlay opacity={0.66} />
    <Animated.View
      style={[
        styles.head,
        { opacity: scrolled.interpolate({ inputRange: [0, GONE_AT], outputRange: [1, 0], extrapolate: 'clamp' }) },
      ]}
    >
      <FadeInImageBackground source={picture} />
    </Animated.View>
  </>
);

const styles = StyleSheet.create({
  // Hides the overflow, otherwise the whole screen could be scrolled.
  behind: { position: 'absolute', inset: 0, overflow: 'hidden' },
  // Strongly blurred, so that only the colours are visible.
  glow: { position: 'absolute', inset: -60, filter: 'blur(36px)' },
  head: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    height: 412,
    pointerEvents: 'none',
    maskImage: `linear-gradient(${shade(0.1)}, ${shade(0.2)} 15%, ${shade(1)} 34%, ${shade(1)} 46%, transparent 72%)`,
  },
});
