import { StyleSheet, View } from 'react-native';
import { Text } from '../text/Text.tsx';
import { colour, radius } from '../theme/theme.ts';
import { AppImage } from './AppImage.tsx';

interface Props {
  /** As for `AppImage`. Without a picture the name's first letter stands in its place. */
  source?: string | null;
  name: string;
  size: number;
  /** A white edge. */
  ring?: boolean;
  /** People are round, scenes are rounded squares. */
  square?: boolean;
}

export function Portrait({ source, name, size, ring, square }: Props) {
  const shape = { width: size, height: size, borderRadius: square ? radius.m : radius.full };
  if (source)
    return (
      <AppImage
        source={source}
        fallback="default_character_img.jpg"
        label={name}
        focus={FACE}
        style={[shape, ring && styles.ring]}
      />
    );
  return (
    <View style={[styles.letter, shape, ring && styles.ring]} role="img" aria-label={name}>
      <Text as="small" boxed style={[styles.white, size > 40 && { fontSize: size * 0.42, lineHeight: size * 0.5 }]}>
        {[...name][0]?.toLocaleUpperCase()}
      </Text>
    </View>
  );
}

/** In an upright picture the face is near the top. */
export const FACE = '50% 15%';

const styles = StyleSheet.create({
  letter: { alignItems: 'center', justifyContent: 'center', backgroundColor: colour.mine },
  ring: { borderWidth: 2, borderColor: colour.text },
  white: { color: colour.text },
});
