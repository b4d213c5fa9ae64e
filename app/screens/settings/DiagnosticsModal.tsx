/*
 * Opens a dialog that starts the diagnostics when it mounts and shows the report's text as the
 * store changes. The report belongs to this one mount, so closing and reopening the dialog begins
 * a new run. Beside closing, the dialog offers a forced restart through the native module.
 */
import { useEffect, useState } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, fonts, radius, space } from '../../../design/theme.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { sharedStyles } from '../../components/theme/sharedStyles.ts';
import { t } from '../../i18n/translation.ts';
import { Report } from '../../services/diagnostics/Report.ts';
import { runDiagnostics } from '../../services/diagnostics/runDiagnostics.ts';

/** Runs the diagnostics once and shows their report. */
export function DiagnosticsModal({ onClose }: { onClose: () => void }) {
  // The initialiser runs once per mount. A report created in the component's body would be new on
  // each render, and the effect below, which depends on it, would start again.
  const [report] = useState(() => new Report());
  const { text } = useStore(report.store);
  // `void` drops the promise, because React takes an effect's return value for its cleanup
  // function. Nothing here stops the run when the dialog closes.
  useEffect(() => void runDiagnostics(report), [report]);
  // The space at the end of 'Diagnostics ' is part of the translation key; without it `t` would
  // look up another key.
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose} aria-label={t('Diagnostics ')}>
      <View style={sharedStyles.centeredView}>
        <View style={styles.panel}>
          <Text as="dialog" role="heading">
            {t('Diagnostics ')}
          </Text>
          <Text as="small">{t('(long press text below to select)')}</Text>
          <ScrollView style={styles.box} contentContainerStyle={styles.content}>
            <Text selectable as="note" style={styles.report}>
              {text}
            </Text>
          </ScrollView>
          <Button onPress={onClose}>{t('Close')}</Button>
          <Press onPress={() => void phone.VeyraNativeUtils.forceRestart()} style={styles.restart}>
            <Text as="note" style={styles.restartText}>
              {t('Force Restart Veyra')}
            </Text>
          </Press>
        </View>
      </View>
    </Modal>
  );
}

/**
 * The report box asks for a height of 500 but may shrink, so that on low screens the panel keeps
 * to its 92% and the buttons below the box stay visible.
 */
const styles = StyleSheet.create({
  panel: {
    width: '80%',
    maxWidth: 480,
    maxHeight: '92%',
    gap: space.m,
    padding: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.black,
    ...elevation.float,
  },
  box: {
    flexShrink: 1,
    height: 500,
    maxHeight: 500,
    borderRadius: radius.s,
    borderWidth: 1,
    borderColor: colour.greyLine,
  },
  content: { padding: space.m },
  report: { fontFamily: fonts.mono, fontSize: 12, lineHeight: 18 },
  restart: { alignItems: 'center', justifyContent: 'center', minHeight: 36 },
  restartText: { color: colour.danger, textDecorationLine: 'underline' },
});
