import { Animated, StyleSheet, View } from 'react-native';
import { Cover } from '../../components/pictures/Cover.tsx';
import { FadeInImageBackground } from '../../components/pictures/FadeInImageBackground.tsx';
import { shade } from '../../components/theme/theme.ts';

interface Props {
  picture: string;
  /** How far the form above has been scrolled. */
  scrolled: Animated.Value;
}

const GONE_AT = 240;

/** A model's picture at the head of the screen, and its colours behind everything. It leaves as the form comes up. */
export const ModelBackdrop = ({ picture, scrolled }: Props) => (
  <>
    <View style={styles.behind}>
      <View style={styles.glow}>
        <FadeInImageBackground source={picture} />
      </View>
    </View>
    <Cover opacity={0.66} />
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
  // Cut off here: the screen itself could be scrolled by what juts out of it.
  behind: { position: 'absolute', inset: 0, overflow: 'hidden' },
  // Out of focus, so that the whole screen takes the model's colours.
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
