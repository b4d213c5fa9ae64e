import { StyleSheet, View } from 'react-native';
import { Button } from '../components/controls/Button.tsx';
import { Picture } from '../components/pictures/Picture.web.tsx';
import { Text } from '../components/text/Text.tsx';
import { colour, space } from '../components/theme/theme.ts';

interface Props {
  /** What will stand here. */
  name: string;
  onHome?: () => void;
}

/** Says plainly that something isn't built yet. */
export const GapNotice = ({ name, onHome }: Props) => (
  <View style={styles.middle}>
    <View style={styles.assistant}>
      <Picture address="/assets/splash.svg" alt="" fit="contain" />
    </View>
    <Text as="heading">This isn't built yet</Text>
    <Text style={styles.sentence}>{`${name} will take this place.`}</Text>
    {onHome ? <Button onPress={onHome}>Go home</Button> : null}
  </View>
);

const styles = StyleSheet.create({
  // Touches beside the button go to whatever lies below.
  middle: {
    pointerEvents: 'box-none',
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.m,
    padding: space.xxl,
  },
  assistant: { width: 150, height: 150 },
  sentence: { textAlign: 'center', color: colour.secondaryText, marginBottom: space.m },
});
