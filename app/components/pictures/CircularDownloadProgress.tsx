import { ActivityIndicator, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Ring } from './Ring.tsx';

const SIZE = 25;

interface Props {
  status?: { /** 0 to 100. */ downloadedPercentage: number; installing: boolean } | null;
}

/** Shows the state of a download. */
export function CircularDownloadProgress({ status }: Props) {
  if (!status) return null;
  const { downloadedPercentage: percentage, installing } = status;
  const busy = percentage === 0 || installing;
  return (
    <View style={{ flexDirection: 'row', gap: 6 }}>
      {busy ? <ActivityIndicator size={SIZE} color={colour.primary} aria-label={t('Working')} /> : null}
      {percentage > 0 && percentage < 100 ? (
        <Ring share={percentage / 100} size={SIZE} width={3} label={t('Download')}>
          <Text style={{ fontSize: 10, lineHeight: 12, color: colour.primary }}>{Math.round(percentage)}</Text>
        </Ring>
      ) : null}
      {percentage >= 100 && !installing ? (
        <View role="img" aria-label={t('Installed')}>
          <Icon name="ph:check-circle-fill" size={SIZE} color={colour.good} />
        </View>
      ) : null}
    </View>
  );
}
