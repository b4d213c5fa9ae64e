import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { AdvancedOptions } from '../../components/controls/AdvancedOptions.tsx';
import { Choices } from '../../components/controls/Choices.tsx';
import { Field } from '../../components/controls/Field.tsx';
import { GeneratedTextField } from '../../components/controls/GeneratedTextField.tsx';
import { NumberRow } from '../../components/controls/NumberRow.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { PictureForm } from '../../services/imagegen/studio/PictureForm.ts';
import { studio } from '../../services/imagegen/studio/PictureStudio.ts';
import { shareDebugLogs } from '../../services/imagegen/studio/shareDebugLogs.ts';
import { useUpscalers } from './upscalers.ts';

interface Props {
  type: SDBaseType;
  /** Opens the sheet to generate the prompt. */
  onWrite: () => void;
}

const NUMBERS = [
  {
    field: 'steps',
    label: 'Steps',
    text: 'Number of steps to run the diffusion. Higher values takes longer to generate, but will produce better results.',
  },
  {
    field: 'cfg',
    label: 'CFG',
    text: 'Context free guidance - higher values will produce more "creative" images. (Set to 1.0 to skip negative prompt, which doubles the generation speed at the cost of quality.)',
  },
  { field: 'seed', label: 'Seed', text: 'Random seed of generation - set to 0 for random seed' },
] as const;

const SIDES = ['256', '512'].map((value) => ({ value, label: `${value}x${value}` }));

const change = (changes: Partial<PictureForm>) => studio.changeForm(changes);

/** The prompt and the settings of the image model. */
export function PictureFields({ type, onWrite }: Props) {
  const form = useStore(studio.state, (state) => state.form);
  const upscalers = useUpscalers();
  return (
    <>
      <Prompt onWrite={onWrite} />
      <Section title={t('Settings')} gap={space.l}>
        <Text as="note" style={styles.note}>
          {t(
            'The settings below are saved for each model. They will be used anytime you generate an image with this model.',
          )}
        </Text>
        {type === SDBaseType.SDXL_TURBO ? null : (
          <Field
            multiline
            label={t('Negative Prompt')}
            hint={t('Negative prompt - what you want the image to avoid')}
            value={form.negativePrompt}
            onChangeText={(negativePrompt) => change({ negativePrompt })}
          />
        )}
        {type === SDBaseType.SD1_5 ? (
          <View style={styles.choice}>
            <Text as="strong">{t('Image Dimensions')}</Text>
            <Choices
              label={t('Image Dimensions')}
              options={SIDES}
              value={String(form.dimensions)}
              onChange={(side) => change({ dimensions: Number(side) })}
            />
          </View>
        ) : null}
        {NUMBERS.map(({ field, label, text }) => (
          <NumberRow
            key={field}
            label={t(label)}
            text={t(text)}
            value={form[field]}
            onChangeText={(typed) => change({ [field]: typed })}
          />
        ))}
        <SwitchRow
          label={t('Upscale Result Image')}
          text={t(
            'Automatically upscale the result image x4 after generation. You can generate images at lower resolutions and upscale them for much faster image generation.',
          )}
          value={form.autoUpscale}
          onValueChange={(autoUpscale) => change({ autoUpscale })}
        />
        {form.autoUpscale ? (
          <Choices
            label={t('Upscaler Type')}
            options={upscalers}
            value={form.upscalerType}
            onChange={(upscalerType) => change({ upscalerType })}
          />
        ) : null}
        <AdvancedOptions of={studio}>
          <Advanced type={type} form={form} />
        </AdvancedOptions>
      </Section>
    </>
  );
}

function Prompt({ onWrite }: Pick<Props, 'onWrite'>) {
  const prompt = useStore(studio.state, (state) => state.prompt);
  return (
    <GeneratedTextField
      label={t('Prompt')}
      hint={t('Generation prompt - what you want the image to contain')}
      value={prompt}
      onChangeText={(text) => studio.changePrompt(text)}
      writeLabel={t('Generate Image Prompt')}
      onWrite={onWrite}
    />
  );
}

function Advanced({ type, form }: { type: SDBaseType; form: PictureForm }) {
  return (
    <>
      <Field
        multiline
        label={t('Prompt Prefix')}
        hint={t('Prefix to add to the prompt. This will be added to the prompt before every generation.')}
        value={form.promptPrefix}
        onChangeText={(promptPrefix) => change({ promptPrefix })}
      />
      {type === SDBaseType.SD_WEBUI ? (
        <Field
          multiline
          label={t('API Body Template')}
          hint={t(
            'This is the JSON body that is sent to your API. Text curly brackets will be replaced by the settings above. Do not edit this unless you know what you are doing.',
          )}
          value={form.apiBody}
          onChangeText={(apiBody) => change({ apiBody })}
        />
      ) : null}
      {type === SDBaseType.SD_QNN ? (
        <Button kind="quiet" onPress={() => void shareDebugLogs()}>
          {t('Share QNN Debug Logs')}
        </Button>
      ) : null}
      <Button kind="danger" soft onPress={() => studio.resetModelSettings()}>
        {t('Reset All Settings')}
      </Button>
    </>
  );
}

const styles = StyleSheet.create({
  note: { marginTop: -space.s },
  choice: { gap: space.s },
});
