import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, radius } from '../../../design/theme.ts';
import { AppImage } from './AppImage.tsx';

interface Props {
  /** See `AppImage`. Without a picture, the first letter of the name is shown. */
  source?: string | null;
  name: string;
  size: number;
  /** Adds a white border. */
  ring?: boolean;
  /** For scenes. People have round portraits. */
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

/** Shows the upper part of the picture, where the face usually is. */
export const FACE = '50% 15%';

const styles = StyleSheet.create({
  letter: { alignItems: 'center', justifyContent: 'center', backgroundColor: colour.mine },
  ring: { borderWidth: 2, borderColor: colour.text },
  white: { color: colour.text },
});
