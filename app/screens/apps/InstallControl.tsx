/*
 * Turns the install state of a mini-app into something to press or to watch. Without a state there
 * is an add button, a blocked app shows nothing, and otherwise an indicator moves from spinner to
 * ring to check mark. The indicator is exported separately, with a variant for coloured buttons.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import { Ring } from '../../components/pictures/Ring.tsx';
import { useAnnouncement } from '../../components/text/useAnnouncement.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import type { MiniAppInstallState } from '../../services/apps/AppBrowser.ts';

/**
 * The cloud tells the user that extra data will be downloaded; an app with 0 bytes gets a plain
 * plus sign.
 */
export const addIcon = ({ additional_download_bytes: bytes }: MiniAppDefinition): IconName =>
  bytes > 0 ? 'ph:cloud-arrow-down' : 'ph:plus-circle';

interface IndicatorProps {
  state: MiniAppInstallState;
  size?: number;
  /** White, for use on a coloured button. */
  onButton?: boolean;
}

/** Shows the installation progress of a mini-app. */
export function InstallIndicator({ state, size = 28, onButton }: IndicatorProps) {
  // Both values are needed to tell the end: 100 percent while still installing shows the spinner,
  // and only 100 without installing shows the check mark.
  const { downloadedPercent: percent, installing } = state;
  const tint = onButton ? colour.text : colour.primary;
  if (percent >= 100 && !installing) {
    return (
      <View role="img" aria-label={t('Installed')}>
        <Icon name="ph:check-circle-fill" size={size} color={onButton ? colour.text : colour.good} />
      </View>
    );
  }
  // Written as a negation so that NaN also ends up at the spinner, not only 0. The ring thus gets
  // shares strictly between 0 and 1: 42.4 percent fills 0.424 of it and reads 42.
  if (percent >= 100 || !(percent > 0))
    return <ActivityIndicator size={size} color={tint} aria-label={t('Installing...')} />;
  return (
    <Ring share={percent / 100} size={size} width={3} label={t(installing ? 'Installing...' : 'Download')}>
      <Text style={[styles.percent, { color: tint }]}>{Math.round(percent)}</Text>
    </Ring>
  );
}

interface Props {
  app: MiniAppDefinition;
  state: MiniAppInstallState | undefined;
  onAdd: () => void;
}

/** A button to install a mini-app, or its progress. */
export function InstallControl({ app, state, onAdd }: Props) {
  const isInstalled = state && state.downloadedPercent >= 100 && !state.installing;
  // Must stay above the early returns, because hooks have to run in the same order on every
  // render.
  useAnnouncement(isInstalled, `${t('Installed')}: ${t(app.name)}`);
  if (!state) {
    const label = `${t(app.additional_download_bytes ? 'Download' : 'Add to Veyra')}: ${t(app.name)}`;
    return <IconButton icon={addIcon(app)} label={label} size={28} color={colour.primary} onPress={onAdd} />;
  }
  if (state.blockedReason) return null;
  return (
    <View style={styles.place}>
      <InstallIndicator state={state} />
    </View>
  );
}

/**
 * The fixed box of 44 centres the indicator of 28, so its size doesn't shift the layout around it
 * as the states change.
 */
const styles = StyleSheet.create({
  place: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  percent: { fontSize: 10, lineHeight: 12 },
});
