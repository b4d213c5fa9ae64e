/*
 * Edits the voice chat settings through one ListeningSettings object, which is created with the
 * screen and loaded on mount. The two switches write through changeNow, and the other controls use
 * the object as a form. The current values decide what is visible: the native engine brings up the
 * locale and hides the model and language of the second pass. The recognition model is not part of
 * this form; it is kept in recogniserModels and chosen in the sheet.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { FormNumber } from '../../components/controls/FormNumber.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { TextField } from '../../components/controls/TextField.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useLeaveGuard } from '../../components/navigation/useLeaveGuard.ts';
import { RunningDownloads } from '../../components/overlays/RunningDownloads.tsx';
import { t } from '../../i18n/translation.ts';
import { VOICE_CHAT_APP } from '../../models/apps/VEYRA_APPS.ts';
import { WHISPER_LANGUAGES } from '../../models/whisperLanguages.ts';
import { ListeningSettings } from '../../services/voice/voices/ListeningSettings.ts';
import { recogniserModels } from '../../services/voice/voices/RecogniserModels.ts';
import { ModelSheet } from './ModelSheet.tsx';

/**
 * The English text is itself the key passed to t(), so an edit of the wording here also changes
 * the key. The same holds for the texts below.
 */
const NATIVE =
  "Use the native speech-to-text engine provided by your phone (Google, Apple) instead of Veyra's custom engine. This may provide better accuracy and faster response time. However, it is NOT guaranteed to be local (your conversations may be sent to your STT provider depending on your phone).";
const LOCALE =
  "The language/locale that your native speech-to-text engine listens for. This should be a valid BCP-47 language tag (e.g. en-US, en-GB, fr-FR, etc.). This is an advanced setting; you may need to consult your phone's documentation to find the correct value. Leave empty to use the current UI language.";
const TWO_PASSES =
  'Get higher quality speech-to-text results by using a two-pass implementation. The first pass uses a fast model to get a rough transcription, and the second pass uses a more accurate model to refine the transcription. This is useful for longer audio clips or when accuracy is critical.';
/**
 * Shown only while both switches are off; turning on either the native engine or the second pass
 * hides it.
 */
const ONLY_ENGLISH = 'Without the second pass it understands only English.';
const IDLE_TIMEOUT =
  'This setting controls how long Veyra will wait before considering the voice chat idle. If you are idle, Veyra can prompt you to speak to increase engagement. Set to 0 to disable.';
/**
 * The "{{time}}" is meant to be read by the user, who can type it into the prompt. This screen
 * prints it as it stands and fills in nothing.
 */
const IDLE_PROMPT =
  'When you are idle, this text is injected sent to Veyra as a prompt to ask you to continue speaking/thinking. The "{{time}}" template will be replaced with the time you are silent.';

/**
 * Turns the map of codes and names into options and capitalises only the first letter. An entry
 * en: 'english' would give the value "en" and the label "English". This runs once, when the module
 * loads, and the labels do not go through t().
 */
const LANGUAGES = Object.entries(WHISPER_LANGUAGES).map(([value, name]) => ({
  value,
  label: name.charAt(0).toUpperCase() + name.slice(1),
}));

/** Settings for speech recognition in voice chats. */
export default function VoiceChatAppScreen({ navigation }: ScreenProps<'VoiceChatAppScreen'>) {
  // Created once per mounted screen. The controls, the leave guard and the second-pass section all
  // have to get this same object, or an edit made in one would not be seen by the others.
  const [settings] = useState(() => new ListeningSettings());
  // The selector returns the whole values object, so a render follows when that object is
  // replaced. Changing a field inside the old object would not be noticed.
  const { useNative, enableSecondPass, locale, idlePrompt } = useStore(settings.state, ({ values }) => values);
  // Until loading is done, the controls show whatever values the new object starts with.
  useEffect(() => void settings.load(), [settings]);
  useLeaveGuard(navigation, settings);
  // The model section needs the second pass on and the native engine off. With both switched on,
  // the section is hidden but enableSecondPass is not reset here, so switching the native engine
  // off brings the section back.
  return (
    <Screen picture={VOICE_CHAT_APP.thumbnail} cover={0.7}>
      <Header
        title={t('Voice Chat')}
        text={t('Chat with your characters with your voice')}
        onBack={navigation.goBack}
      />
      <Body aboveButtons>
        <Section title={t('Settings')}>
          <Group>
            <View>
              <SwitchRow
                label={t('Use Native Android/iOS speech-to-text')}
                value={useNative}
                onValueChange={(value) => void settings.changeNow('useNative', value)}
              />
              <Hint>{t(NATIVE)}</Hint>
              {useNative || enableSecondPass ? null : <Hint>{t(ONLY_ENGLISH)}</Hint>}
            </View>
            {useNative ? (
              <TextRow
                label="Locale for native speech-to-text"
                help={LOCALE}
                value={locale}
                onChangeText={(text) => settings.change({ locale: text })}
              />
            ) : null}
            <View>
              <SwitchRow
                label={t('Use two-pass speech-to-text')}
                value={enableSecondPass}
                onValueChange={(value) => void settings.changeNow('enableSecondPass', value)}
              />
              <Help>{t(TWO_PASSES)}</Help>
            </View>
          </Group>
        </Section>
        {enableSecondPass && !useNative ? <SecondPass settings={settings} /> : null}
        <Group>
          <FormNumber
            form={settings}
            name="idleTimeout"
            label={t('Voice Chat Idle Timeout (seconds)')}
            help={t(IDLE_TIMEOUT)}
          />
          <TextRow
            label="Voice Chat Idle Injected Prompt"
            help={IDLE_PROMPT}
            value={idlePrompt}
            onChangeText={(text) => settings.change({ idlePrompt: text })}
          />
        </Group>
      </Body>
      <RunningDownloads />
    </Screen>
  );
}

/** Model and language of the second recognition. */
function SecondPass({ settings }: { settings: ListeningSettings }) {
  // The card reads the same store that the sheet writes to, so a model chosen there appears here
  // without a callback.
  const { selected } = useStore(recogniserModels.state);
  const whisperLanguage = useStore(settings.state, ({ values }) => values.whisperLanguage);
  // The sheet stays mounted along with this section, and this flag only switches its visibility.
  const [isChoosing, setIsChoosing] = useState(false);
  // Used by the card and by the swap button at its end, so a press on either opens the sheet.
  const choose = () => setIsChoosing(true);
  // Runs when this section appears and not when the screen does, so the models are not opened from
  // here while the second pass is off or the native engine is on. Switching the section off and on
  // mounts it again, so open() has to cope with repeated calls.
  useEffect(() => void recogniserModels.open(), []);
  return (
    <>
      <Section title={t('Second Pass Speech-to-text Model')}>
        <Card
          lead="ph:ear"
          title={t(selected.name)}
          detail={t(selected.description)}
          onPress={choose}
          end={<IconButton icon="ph:swap" label={t('Select STT Model')} color={colour.primary} onPress={choose} />}
        />
      </Section>
      <Section title={t('Whisper Language')}>
        <DropDown
          label={t('Whisper Language')}
          options={LANGUAGES}
          value={whisperLanguage}
          onChange={(language) => settings.change({ whisperLanguage: language })}
        />
      </Section>
      <ModelSheet visible={isChoosing} onClose={() => setIsChoosing(false)} />
    </>
  );
}

/**
 * The label and help are untranslated keys, because the row calls t() itself. FormNumber differs:
 * it is given texts that are already translated.
 */
interface TextRowProps {
  label: string;
  help: string;
  value: string;
  onChangeText: (text: string) => void;
}

/**
 * Holds no text of its own: each change goes up through onChangeText and comes back as value.
 * Capitals and corrections by the keyboard are off, so that a tag such as en-US or the "{{time}}"
 * template stays as typed.
 */
function TextRow({ label, help, value, onChangeText }: TextRowProps) {
  return (
    <View style={styles.text}>
      <Text as="strong">{t(label)}</Text>
      <TextField
        value={value}
        onChangeText={onChangeText}
        aria-label={t(label)}
        autoCapitalize="none"
        autoCorrect={false}
        style={styles.field}
      />
      <Help>{t(help)}</Help>
    </View>
  );
}

/**
 * A minimum height, not a fixed one, lets the field grow when the text is enlarged.
 */
const styles = StyleSheet.create({
  text: { gap: space.s, paddingTop: space.s },
  field: {
    minHeight: 44,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.field,
  },
});
