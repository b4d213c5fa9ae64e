/*
 * Checks for an upgrade notice on mounting and renders nothing until there is one. A minor notice
 * can be dismissed with its button or the system's back action. A major one offers a backup
 * instead, with its progress in the dialog, and closes neither way; the user has to choose to go
 * on anyway.
 */
import { useEffect, useState } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, space } from '../../../design/theme.ts';
import { sharedStyles } from '../../components/theme/sharedStyles.ts';
import { t } from '../../i18n/translation.ts';
import { BackupRun } from '../../services/backup/BackupRun.ts';
import { UpgradeNotice } from '../../services/settings/UpgradeNotice.ts';

/** Shown over all screens after an update: release notes, or that the app must be reinstalled. */
export default function UpgradeNotices() {
  // Both are kept for the life of the component. This `BackupRun` is separate from the one of the
  // settings screen, so a backup started there doesn't show up here.
  const [{ upgrade, backup }] = useState(() => ({ upgrade: new UpgradeNotice(), backup: new BackupRun() }));
  const { notice } = useStore(upgrade.state);
  // Null while no backup runs. The backup button compares with null, so it is busy as soon as a
  // status is set.
  const status = useStore(backup.status, ({ text }) => text);
  // A failed check is logged and otherwise ignored, so it doesn't disturb the user with an error.
  useEffect(() => {
    upgrade.check().catch((error) => console.error('The version was not checked:', error));
  }, [upgrade]);
  // Must come after all the hooks above, as React needs the same hooks in the same order on each
  // render.
  if (!notice) return null;
  // `title` and `body` are displayed as they come, without `t`.
  const { title, body, isMajor } = notice;
  // `upgrade.hide` is handed over as a bare function here and on the button, so it has to work
  // without being called on its object.
  return (
    <Modal transparent animationType="fade" onRequestClose={isMajor ? undefined : upgrade.hide} aria-label={title}>
      <View style={sharedStyles.centeredView}>
        <View style={styles.card}>
          <Icon name="ph:sparkle-fill" size={24} color={colour.black} />
          <Text as="label" role="heading" style={[styles.text, styles.centred]}>
            {title}
          </Text>
          <ScrollView style={styles.notes}>
            <Text as="note" style={styles.text}>
              {body}
            </Text>
            {isMajor ? (
              <Text as="strong" style={[styles.text, styles.centred, styles.advice]}>
                {t('Please manually uninstall then re-install Veyra after backing up your data.')}
              </Text>
            ) : null}
          </ScrollView>
          {status ? (
            <Text as="note" style={styles.text}>
              {t('Backup Status: {{status}}', { status })}
            </Text>
          ) : null}
          <View style={styles.button}>
            {isMajor ? (
              <Button busy={status !== null} onPress={() => void backup.start()}>
                {t('Backup')}
              </Button>
            ) : (
              <Button onPress={upgrade.hide}>{t('Ok')}</Button>
            )}
          </View>
          {isMajor ? (
            <Press onPress={() => void upgrade.goOnAnyway().catch(console.error)} style={styles.anyway}>
              <Text as="note" style={[styles.text, styles.link]}>
                {t('Use Anyway')}
              </Text>
            </Press>
          ) : null}
        </View>
      </View>
    </Modal>
  );
}

/**
 * The card is filled with the colour that is normally used for text, so its own texts need the
 * dark ink. `flexGrow: 0` undoes the default of ScrollView, so short notes take just the height
 * they need, and longer ones scroll from 250 on.
 */
const styles = StyleSheet.create({
  card: {
    alignItems: 'center',
    gap: space.m,
    width: '80%',
    maxWidth: 420,
    padding: space.xl,
    borderRadius: 20,
    backgroundColor: colour.text,
    ...elevation.float,
  },
  // "darkgrey" on white has a contrast of only 2.3:1.
  text: { color: colour.inkQuiet },
  centred: { textAlign: 'center', textWrap: 'balance' } as object,
  // The first focusable element gets the dialog's focus.
  notes: { flexGrow: 0, maxHeight: 250, alignSelf: 'stretch', outlineStyle: 'none' } as object,
  advice: { marginTop: space.m },
  button: { alignSelf: 'stretch' },
  anyway: { justifyContent: 'center', minHeight: 36 },
  link: { textDecorationLine: 'underline' },
});
