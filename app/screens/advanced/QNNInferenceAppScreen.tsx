/*
 * Chooses the HTP devices to which the layers of a model are offloaded. An NpuDevices object owns
 * the choice: there is one pill for each known device, it is on while the store lists that device,
 * and a press hands the device back to be toggled. The changed store then draws the pills again,
 * so the screen keeps no selection of its own.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { HEXAGON_INFERENCE_APP } from '../../models/apps/VEYRA_APPS.ts';
import { NPU_DEVICES, NpuDevices } from '../../services/advanced/NpuDevices.ts';
import { NoPhoneProcessorHint } from './NoPhoneProcessorHint.tsx';

/**
 * Each entry is translated by itself and the results are joined with line breaks, so one entry
 * makes one line of the hint. An entry that is empty skips the translation and stays as a blank
 * line.
 */
const ADVICE = [
  'Choose a supported hardware device to offload LLM layers to. You can select one or more devices to offload for bigger models.',
  '',
  'Recommendation:',
  '- 1-2B models: HTP0 only',
  '- 3-8B models: HTP0 + HTP1',
  '- 8B+ models: All HTP devices',
];

/** Chooses the parts of a phone's neural processor for the model's layers. */
export default function QNNInferenceAppScreen({ navigation }: ScreenProps<'QNNInferenceAppScreen'>) {
  // The initialiser function runs only for the first render. Calling the constructor directly in
  // the body would make a new object, and with it a new store, each time.
  const [npu] = useState(() => new NpuDevices());
  const { devices } = useStore(npu.state);
  // Nothing is undone on leaving: a press reaches the NpuDevices object at once, and no choice is
  // gathered here for a later save.
  useEffect(() => {
    npu.open();
  }, [npu]);
  return (
    <Screen picture={HEXAGON_INFERENCE_APP.thumbnail} focus="80%" cover={0.7}>
      <Header
        title={t('Hexagon Inference')}
        text={t("Run LLM inference on the Qualcomm's Hexagon NPU")}
        onBack={navigation.goBack}
      />
      <Body>
        <Hint tone="warning">
          {t(
            'This feature is only available for Snapdragon 8 Gen 2 and above chipsets. Enabling this app offloads your LLM models on to the NPU.',
          )}
        </Hint>
        <NoPhoneProcessorHint />
        <Section title={t('Utilise HTP Device(s)')}>
          <View style={styles.devices}>
            {NPU_DEVICES.map((device) => (
              <FilterPill key={device} on={devices.includes(device)} onPress={() => npu.toggleHaDevice(device)}>
                {device}
              </FilterPill>
            ))}
          </View>
          <Hint>{ADVICE.map((line) => line && t(line)).join('\n')}</Hint>
        </Section>
      </Body>
    </Screen>
  );
}

const styles = StyleSheet.create({ devices: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s } });
