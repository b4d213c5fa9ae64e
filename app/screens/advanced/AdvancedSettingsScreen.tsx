/*
 * Lets the user change settings of sampler, engine and app through one AdvancedSettings object,
 * which the screen creates, loads and passes down to its sections. The sections take the values
 * from that object's store and write changes back through its methods, so they hold no copies that
 * could become outdated. Until the store reports that it's loaded, a spinner takes the place of
 * the form. Most number fields are drawn from lists of names, and the order in a list is the order
 * on the screen.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Choices } from '../../components/controls/Choices.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { IdleHint } from '../../components/layout/IdleHint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useLeaveGuard } from '../../components/navigation/useLeaveGuard.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { AdvancedSettings } from '../../services/advanced/AdvancedSettings.ts';
import type { SamplerValue } from '../../services/advanced/numberFields.ts';
import { type GpuDevice, KVCacheType } from '../../services/settings/UserSettingKey.ts';
import { readWhole } from '../../services/utils/numbers.ts';
import { AdvancedNumber } from './AdvancedNumber.tsx';
import { BATCH_WARNING, CACHE_WARNING, MEMORY_WARNING, SERVER_HINT } from './helpTexts.ts';
import { PresetsSection } from './PresetsSection.tsx';

/**
 * FIRST and LATER are one group on the screen. They are two lists because contextSize stands
 * between them and has warnings of its own, which the plain loop over names can't add.
 */
const FIRST: SamplerValue[] = ['temp', 'dynamicTempRange', 'topP', 'topK', 'minP'];
const LATER: SamplerValue[] = ['maxResponseLength', 'xtcProbability', 'xtcThreshold'];
const REPETITION: SamplerValue[] = [
  'repetitionPenalty',
  'dryMultiplier',
  'dryBase',
  'dryAllowedLength',
  'repetitionPenaltyRange',
  'dryPenaltyRange',
];
/**
 * The smallest batch size without a warning: 31 still shows it, 32 doesn't.
 */
const BATCH_FOR_BLAS = 32;

/**
 * Stands for "no device" among the choices. The settings use null for this, so the value is
 * converted in both directions where the choices are drawn.
 */
const PROCESSOR = 'none';
/**
 * Labels are keys for t() and are translated when drawn. This list is built once, when the module
 * loads, so a label translated here would keep the language of that moment. A further kind of
 * device needs an entry here, or it isn't offered even if the phone supports it.
 */
const DEVICES: { value: GpuDevice | typeof PROCESSOR; label: string }[] = [
  { value: PROCESSOR, label: 'None' },
  { value: 'vulkan', label: 'Vulkan (GPU)' },
];
/**
 * The values serve as labels too, untranslated. This relies on them being strings: for a numeric
 * enum, Object.values would return the members' names as well.
 */
const CACHE_TYPES = Object.values(KVCacheType).map((type) => ({ value: type, label: type }));

/** Settings of sampler and engine, and a few of the app, for experienced users. */
export default function AdvancedSettingsScreen({ navigation }: ScreenProps<'AdvancedSettingsScreen'>) {
  // The function makes useState create the object on the first render only. Everything below
  // shares this one object, so edits survive later renders.
  const [settings] = useState(() => new AdvancedSettings());
  // Selecting only isLoaded keeps the whole screen from being drawn again at each edit; the
  // sections subscribe to the values themselves.
  const isLoaded = useStore(settings.state, (state) => state.isLoaded);
  useEffect(() => {
    settings.load();
  }, [settings]);
  // Stands before the branch on isLoaded, because React needs the same hooks in the same order on
  // each render. The guard is therefore set up while the settings are still loading.
  useLeaveGuard(navigation, settings);

  // The sections are mounted only after loading, so they can use the values without a check.
  // usesServer is a plain property and not part of the subscription: it's read whenever this
  // component renders, which includes the moment when isLoaded changes.
  return (
    <Screen picture={VEYRA.backgroundImageName}>
      <Header title={t('Advanced Settings')} onBack={navigation.goBack} />
      {isLoaded ? (
        <Body>
          {settings.usesServer ? <Hint tone="warning">{t(SERVER_HINT)}</Hint> : null}
          <PresetsSection settings={settings} />
          <Group>
            {FIRST.map((name) => (
              <AdvancedNumber key={name} settings={settings} name={name} />
            ))}
            <AdvancedNumber settings={settings} name="contextSize">
              <Hint tone="error">{t(MEMORY_WARNING)}</Hint>
              <Hint tone="warning">{t(CACHE_WARNING)}</Hint>
            </AdvancedNumber>
            {LATER.map((name) => (
              <AdvancedNumber key={name} settings={settings} name={name} />
            ))}
          </Group>
          <Section title={t('Repetition Control')}>
            <Group>
              {REPETITION.map((name) => (
                <AdvancedNumber key={name} settings={settings} name={name} />
              ))}
            </Group>
          </Section>
          <ProcessorSection settings={settings} />
          <AcceleratorSections settings={settings} />
          <Section title={t('Image Recognition')}>
            <Group>
              <AdvancedNumber settings={settings} name="imageSize" />
            </Group>
          </Section>
          <OtherSection settings={settings} />
        </Body>
      ) : (
        <Spinner />
      )}
    </Screen>
  );
}

function ProcessorSection({ settings }: { settings: AdvancedSettings }) {
  // The selector returns the stored object itself. One that built a new object from the two fields
  // would give a different result at each call, which zustand takes for a change.
  const { noMmap, nBatch } = useStore(settings.state, ({ values }) => values);
  // The batch warning appears for 1 to 31. If readWhole gives 0, a negative number or NaN, the
  // first comparison fails and there is no warning.
  return (
    <Section title={t('CPU')}>
      <Group>
        <AdvancedNumber settings={settings} name="nThreads" />
        <AdvancedNumber settings={settings} name="nBatch">
          {readWhole(nBatch) > 0 && readWhole(nBatch) < BATCH_FOR_BLAS ? (
            <Hint tone="warning">{t(BATCH_WARNING)}</Hint>
          ) : null}
        </AdvancedNumber>
        <View>
          <SwitchRow label={t('No MMap')} value={noMmap} onValueChange={(on) => settings.toggleNoMmap(on)} />
          <Help>
            {t(
              'Disable memory mapped files when loading LLM. MMap saves RAM by using your disk space as a cache. Disabling this will heavily increase RAM usage but you may get better performance.',
            )}
          </Help>
        </View>
      </Group>
    </Section>
  );
}

/**
 * Draws two sections: the cache type, which can be chosen on any phone, and the acceleration,
 * whose choices depend on the accelerators found.
 */
function AcceleratorSections({ settings }: { settings: AdvancedSettings }) {
  const { kvCacheType, device } = useStore(settings.state, ({ values }) => values);
  // Read from the object and not from its store, so a change of this list alone doesn't draw the
  // section again. It has to be filled by the time loading ends.
  const { accelerators } = settings;
  // "None" is always kept. With ['vulkan'] both options remain; with an empty list only "None"
  // does, and then the choices are left out below and just the number of layers is shown.
  const devices = DEVICES.filter(({ value }) => value === PROCESSOR || accelerators.includes(value));
  // A device that isn't among the options, including null, is shown as "None". This affects the
  // display only: the setting keeps its value until the user picks something, and picking "None"
  // stores null.
  return (
    <>
      <Section title={t('KV Cache Quantisation')}>
        <Choices
          label={t('KV Cache Quantisation')}
          options={CACHE_TYPES}
          value={kvCacheType}
          onChange={(type) => settings.toggleKvCacheType(type)}
        />
        <Hint>{t('Use quantised KV Cache to reduce RAM usage at the cost of caching quality.')}</Hint>
      </Section>
      <Section title={t('Hardware Acceleration')}>
        {accelerators.length ? (
          <>
            <Choices
              label={t('Hardware Acceleration')}
              options={devices.map(({ value, label }) => ({ value, label: t(label) }))}
              value={devices.some(({ value }) => value === device) ? (device ?? PROCESSOR) : PROCESSOR}
              onChange={(chosen) => settings.selectGPUDevice(chosen === PROCESSOR ? null : chosen)}
            />
            <Hint>{t('Choose a supported hardware device to offload LLM layers to.')}</Hint>
          </>
        ) : null}
        <Group>
          <AdvancedNumber settings={settings} name="layers" />
        </Group>
      </Section>
    </>
  );
}

/**
 * Each switch shows the value from the store, so it moves only when its toggle method has changed
 * that value.
 */
function OtherSection({ settings }: { settings: AdvancedSettings }) {
  const { noBackgroundTasks, performanceStats, flashAttention, logcat } = useStore(
    settings.state,
    ({ values }) => values,
  );
  // The button for sharing the log is tied to the logcat switch and disappears as soon as that is
  // turned off.
  return (
    <Section title={t('Misc')}>
      <Group>
        <View>
          <SwitchRow
            label={t('Do not run background tasks')}
            value={noBackgroundTasks}
            onValueChange={(on) => settings.toggleDoNotProcessBGTasksWhenIdle(on)}
          />
          <Help>{t('Veyra runs background tasks by herself. If you do not want that, enable this setting.')}</Help>
          <IdleHint />
        </View>
        <View>
          <SwitchRow
            label={t('Show Performance Counter')}
            value={performanceStats}
            onValueChange={(on) => settings.toggleShowPerformanceStatsSetting(on)}
          />
          <Help>{t('Show RAM and CPU usage during chatting.')}</Help>
          <Hint tone="warning">{t('Warning: turning this on has performance penalties.')}</Hint>
        </View>
        <View>
          <SwitchRow
            label={t('Enable Flash Attention')}
            value={flashAttention}
            onValueChange={(on) => settings.toggleFlashAttn(on)}
          />
          <Help>
            {t('Flash attention is a new attention mechanism that uses less memory, but may affect output quality.')}
          </Help>
        </View>
        <View>
          <SwitchRow label={t('Logcat')} value={logcat} onValueChange={(on) => settings.toggleLogcatEnabled(on)} />
          <Help>{t('Enables heavy logging in Android, where you can export the logs for diagnostics purposes.')}</Help>
          <Hint tone="warning">
            {t(
              'Warning: turning this on has heavy performance penalties. Additionally, log files can get very large, very quickly.',
            )}
          </Hint>
          <Help>{t('Clearing the cache in Veyra will delete the logs.')}</Help>
        </View>
      </Group>
      {logcat ? (
        <Button soft icon="ph:share-network" onPress={() => settings.shareLogcat()}>
          {t('Share Log File')}
        </Button>
      ) : null}
    </Section>
  );
}
