/*
 * Draws one campaign as a pressable card, with name, shortened description and number of players
 * on a picture. It neither loads nor changes anything: a press anywhere on the card calls onStart,
 * and the caller decides where that leads.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../../design/Icon.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, onPicture, radius } from '../../../../design/theme.ts';
import { Poster } from '../../../components/pictures/Poster.tsx';
import { t } from '../../../i18n/translation.ts';
import type { Campaign } from '../../../services/chat/campaign/Campaign.ts';
import { truncate } from '../../../services/utils/text.ts';

interface Props {
  campaign: Campaign;
  onStart: () => void;
}

/**
 * Limit for the description. The card has a fixed height of 180 and can't grow with a longer text,
 * which is also why the name gets at most two lines.
 */
const SHOWN = 100;

export function CampaignCard({ campaign, onStart }: Props) {
  const { name, description, players } = campaign;
  return (
    <Press onPress={onStart}>
      <Poster source="scenes/castle.jpg" style={styles.card}>
        <Text as="heading" numberOfLines={2} style={onPicture}>
          {t(name)}
        </Text>
        <Text as="note" style={[onPicture, styles.description]}>
          {t(truncate(description, SHOWN))}
        </Text>
        <View style={styles.players}>
          <Icon name="ph:user-fill" size={16} color={colour.soft} />
          <Text as="small" style={[onPicture, styles.description]}>
            {`${players.length} ${t('Player(s)')}`}
          </Text>
        </View>
      </Poster>
      <View style={styles.state}>
        <Text as="small" style={styles.description}>
          {t('In Progress')}
        </Text>
      </View>
    </Press>
  );
}

/**
 * The state label is positioned absolutely and comes after the poster, so it lies over the top
 * right corner and takes no room in the layout.
 */
const styles = StyleSheet.create({
  card: { height: 180 },
  description: { color: colour.soft },
  players: { flexDirection: 'row', alignItems: 'center', gap: 6, marginTop: 4 },
  state: {
    position: 'absolute',
    top: 12,
    right: 12,
    paddingVertical: 3,
    paddingHorizontal: 10,
    borderRadius: radius.full,
    backgroundColor: colour.glass,
  },
});
