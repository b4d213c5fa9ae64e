/*
 * Draws the picture of an engine, and for a local model refines it by the file's path. A known
 * family name in the path replaces the general picture, and a known file ending adds a badge that
 * overlaps the lower edge.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, radius } from '../../../design/theme.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import type { EngineType } from '../../models/User.ts';

const FAMILIES = ['llama', 'mistral', 'gemma'];
/** File types that get a badge. */
const BADGES = ['gguf', 'pte'];

interface Props {
  engine: EngineType;
  /** Path of a local model. It determines the picture and the badge. */
  path?: string;
  size?: number;
}

/** The picture of an engine. */
export function EngineIcon({ engine, path = '', size = 44 }: Props) {
  // Searches the whole path, folders included, and the first name in `FAMILIES` wins:
  // `Models/Mistral-7B.gguf` gives `mistral`. Without a match the picture is named after the
  // engine.
  const family = engine === 'local' && FAMILIES.find((name) => path.toLowerCase().includes(name));
  // Takes what follows the last dot, so `model.q4.gguf` gives `gguf`.
  const ending = path.split('.').at(-1) ?? '';
  const badge = engine === 'local' && BADGES.includes(ending) ? ending.toUpperCase() : '';
  return (
    <View>
      <AppImage
        source={`engines/${family || engine}.webp`}
        style={{ width: size, height: size, borderRadius: size * 0.28 }}
      />
      {badge ? (
        <Text as="small" boxed style={styles.badge}>
          {badge}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  badge: {
    alignSelf: 'center',
    marginTop: -9,
    paddingHorizontal: 6,
    fontSize: 10,
    lineHeight: 15,
    borderRadius: radius.full,
    color: colour.text,
    backgroundColor: colour.night,
  },
});
