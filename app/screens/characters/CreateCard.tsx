import { StyleSheet } from 'react-native';
import { Press } from '../../components/controls/Press.tsx';
import { Icon } from '../../components/pictures/Icon.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, onPicture, radius, shade, space } from '../../components/theme/theme.ts';

/** The way to a character of one's own. */
export function CreateCard({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation();
  return (
    <Press onPress={onPress} style={styles.card}>
      <Icon name="ph:plus" color={colour.primary} />
      <Text as="label" style={onPicture}>
        {t('Create a character')}
      </Text>
    </Press>
  );
}

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: 72,
    padding: space.m,
    borderRadius: radius.l,
    borderWidth: 2,
    borderStyle: 'dashed',
    borderColor: colour.soft,
    backgroundColor: shade(0.35),
  },
});
