/*
 * Edits two numbers of the Mirostat sampler, tau and eta. One settings object, created with the
 * screen, owns both values: the rows show what its store holds, and an edit goes back to it as the
 * raw text of the field, so nothing is parsed or checked here. A change in the store then draws
 * the rows again.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { NumberRow } from '../../components/controls/NumberRow.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { MirostatSettings } from '../../services/advanced/MirostatSettings.ts';

export default function MiroStatScreen({ navigation }: ScreenProps<'MiroStatScreen'>) {
  const [settings] = useState(() => new MirostatSettings());
  const { tau, eta } = useStore(settings.state);
  // Effects run after the first render, so the rows start with whatever the new store holds before
  // open is called. The cleanup pairs open with leave, the only sign the settings get from here
  // that editing has ended.
  useEffect(() => {
    settings.open();
    return () => settings.leave();
  }, [settings]);
  return (
    <Screen picture="dark_bg.jpg">
      <Header title={t('MiroStat Sampler')} text={t('Configure settings')} onBack={navigation.goBack} />
      <Body>
        <Group>
          <View>
            <NumberRow label={t('MiroStat Tau')} value={tau} onChangeText={(text) => settings.set('tau', text)} />
            <Help>{t('Target mirostat entropy.')}</Help>
          </View>
          <View>
            <NumberRow label={t('MiroStat Eta')} value={eta} onChangeText={(text) => settings.set('eta', text)} />
            <Help>{t('Mirostat learning rate.')}</Help>
          </View>
        </Group>
      </Body>
    </Screen>
  );
}
