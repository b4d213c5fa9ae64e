/*
 * Shows a panel that lists what an audio file must look like, links to converter apps and example
 * settings, and has a button to go on to the file. It neither picks nor checks a file: visibility
 * belongs to the parent, and the button just calls back. The texts are kept in three tables, which
 * the component maps to lines.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Panel } from '../../components/overlays/Panel.tsx';
import { ANDROID_AUDIO_CONVERTER_URL, IOS_AUDIO_CONVERTER_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { openAddress } from '../../services/links/openAddress.ts';

/**
 * The numbers are added while drawing, from the position in the array: index 0 gives "1. The file
 * must be in .wav format". The lines are then joined into a single text.
 */
const FORMAT = [
  'The file must be in .wav format',
  'The file must be mono channel (1 channel)',
  'The file must be 16kHz sample rate',
  'The file must be 16-bit PCM',
];
const CONVERTERS = [
  { system: 'Android', address: ANDROID_AUDIO_CONVERTER_URL },
  { system: 'iOS', address: IOS_AUDIO_CONVERTER_URL },
];
/**
 * These are the requirements from FORMAT again, worded as settings of a converter, so both tables
 * must change together: 16kHz there is 16000 Hz here. Names are translated, values are shown as
 * they stand.
 */
const SETTINGS = [
  { name: 'Format', value: 'WAV' },
  { name: 'Channels', value: 'Mono' },
  { name: 'Sample rate', value: '16000 Hz' },
  { name: 'Encoding', value: '16-bit PCM' },
];

interface Props {
  visible: boolean;
  onProcess: () => void;
  onClose: () => void;
}

/** Explains the supported file format, and lets the user pick a file. */
export function AudioFileDialog({ visible, onProcess, onClose }: Props) {
  // Closing comes first, so the panel is asked to go away even if onProcess throws. Both calls
  // happen within the same press, with no wait between them.
  const process = () => {
    onClose();
    onProcess();
  };
  // A Text inside a Text flows on in the same paragraph. That is why the sentence before the bold
  // part ends with an extra space, and why each converter link stays on the line of its system.
  return (
    <Panel title={t('Transcribe Audio File')} visible={visible} onClose={onClose}>
      <View style={styles.content}>
        <Button icon="ph:waveform" onPress={process}>
          {t('Process Audio File')}
        </Button>
        <Text as="note">
          {`${t('Transcribe a pre-recorded audio file for Veyra to process.')} `}
          <Text as="note" style={styles.bold}>
            {t('IMPORTANT: the file MUST be in the following format:')}
          </Text>
        </Text>
        <Text as="note">{FORMAT.map((line, index) => `${index + 1}. ${t(line)}`).join('\n')}</Text>
        <Text as="note">
          {t(
            'Veyra will not convert the file for you; you can use one of the many audio conversion apps to convert the file to the correct format.',
          )}
        </Text>
        <View>
          {CONVERTERS.map(({ system, address }) => (
            <Text as="note" key={system} style={styles.converter}>
              {`${system} - `}
              <Text as="note" role="link" onPress={() => void openAddress(address)} style={styles.link}>
                {t('audio converter')}
              </Text>
            </Text>
          ))}
        </View>
        <Text as="note">{t('Example settings shown below:')}</Text>
        <View style={styles.example}>
          {SETTINGS.map(({ name, value }) => (
            <View key={name} style={styles.setting}>
              <Text as="note">{t(name)}</Text>
              <Text as="strong">{value}</Text>
            </View>
          ))}
        </View>
      </View>
    </Panel>
  );
}

/**
 * Width and aspect ratio together fix the height of the example box: at 300 wide it is about 193
 * high. The four settings are then spread evenly over that height.
 */
const styles = StyleSheet.create({
  content: { gap: space.l },
  bold: { color: colour.text, fontWeight: '700' },
  converter: { lineHeight: 28 },
  link: { color: colour.hyperlink, textDecorationLine: 'underline' },
  example: {
    alignSelf: 'center',
    justifyContent: 'space-evenly',
    width: '80%',
    aspectRatio: 1.558,
    paddingHorizontal: space.l,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.field,
  },
  setting: { flexDirection: 'row', justifyContent: 'space-between' },
});
