/*
 * Shows the contact buttons that have an address and the button for the diagnostics. The dialog is
 * mounted just while `showsReport` is true, and since it starts its run on mounting, each opening
 * gives a fresh report.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { COMMUNITY_URL, SUPPORT_EMAIL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { DiagnosticsModal } from './DiagnosticsModal.tsx';
import { styles } from './sectionStyles.ts';

/** Links that the configuration has addresses for. */
const ADDRESSES = [
  { icon: 'ph:envelope-simple', label: 'E-mail', address: SUPPORT_EMAIL && `mailto:${SUPPORT_EMAIL}` },
  { icon: 'ph:discord-logo', label: 'Community', address: COMMUNITY_URL },
] as const;

export function HelpSection() {
  const [showsReport, setShowsReport] = useState(false);
  // An entry whose address is falsy is left out. For the e-mail this relies on the `&&` in the
  // table: without it a missing address would still become the text "mailto:…" and pass this
  // filter. If nothing remains, the whole row of contacts is dropped, so that it leaves no gap.
  const given = ADDRESSES.filter(({ address }) => address);
  return (
    <Section title={t('Help & Support')} gap={16}>
      {given.length ? (
        <View style={styles.contacts}>
          {given.map(({ icon, label, address }) => (
            <IconButton
              key={icon}
              hasBackground
              icon={icon}
              label={t(label)}
              color={colour.primary}
              onPress={() => void openAddress(address, t('Error'))}
            />
          ))}
        </View>
      ) : null}
      <Button onPress={() => setShowsReport(true)}>{t('Run Diagnostics')}</Button>
      <Hint>{t('Checks what works here. Copy the result when you ask for help.')}</Hint>
      {showsReport ? <DiagnosticsModal onClose={() => setShowsReport(false)} /> : null}
    </Section>
  );
}
