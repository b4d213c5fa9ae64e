/*
 * Takes the API key of an account and lists the voices that go with it. One ElevenLabsKey object
 * holds two values: the key shown in the field, and the stored one on which the voice list
 * depends. While stored is null the field is locked and the list is left out. Typing goes to
 * account.change, and a new stored value makes the list start over.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shade, space } from '../../../design/theme.ts';
import { TextField } from '../../components/controls/TextField.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { SelectVitsVoices } from '../../components/voice/SelectVitsVoices.tsx';
import { ELEVEN_LABS_WEBSITE_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { TTSType } from '../../models/TTSVoices.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { ElevenLabsKey } from '../../services/voice/voices/ElevenLabsKey.ts';
import { VoiceScreen } from './VoiceScreen.tsx';

/** The API key and the voices of the user's ElevenLabs account. */
export default function ElevenLabsTextToSpeechScreen({ navigation }: ScreenProps<'ElevenLabsTextToSpeechScreen'>) {
  const [account] = useState(() => new ElevenLabsKey());
  // Selects stored alone, so a keystroke that changes only key does not render the voice list
  // again. The value is also the React key of that list: when it changes, the list is mounted anew
  // and keeps no state from the previous key.
  const stored = useStore(account.state, (state) => state.stored);
  // The void operator makes the effect return undefined. React would otherwise take the returned
  // promise for a cleanup function.
  useEffect(() => void account.open(), [account]);
  // Translations may start with a comma or with a word. A leading comma follows the link directly,
  // as in the English text, while "and sign up" would become " and sign up" so that it does not
  // stick to the address.
  const rest = t(', sign up and get your API key');
  return (
    <VoiceScreen
      title="ElevenLabs Text-to-Speech"
      text="High quality TTS courtesy of ElevenLabs"
      picture="apps/voicechat/thumbnail.jpg"
      onBack={navigation.goBack}
    >
      <View style={styles.account}>
        <KeyField account={account} />
        <View style={styles.hint}>
          <Icon name="ph:info" size={18} color={colour.muted} />
          <Text as="note" style={styles.words}>
            {`${t('Go to')} `}
            <Text as="note" role="link" onPress={() => void openAddress(ELEVEN_LABS_WEBSITE_URL)} style={styles.link}>
              {ELEVEN_LABS_WEBSITE_URL}
            </Text>
            {rest.startsWith(',') ? rest : ` ${rest}`}
          </Text>
        </View>
      </View>
      {stored === null ? null : <SelectVitsVoices key={stored} filter={TTSType.ELEVEN_LABS} />}
    </VoiceScreen>
  );
}

/**
 * Subscribes to the whole state in a component of its own, which confines the renders caused by
 * typing to this field. It can't be edited while stored is null, so typing does not get ahead of
 * the loaded key.
 */
function KeyField({ account }: { account: ElevenLabsKey }) {
  const { key, stored } = useStore(account.state);
  return (
    <TextField
      secureTextEntry
      autoComplete="off"
      editable={stored !== null}
      value={key}
      onChangeText={(text) => account.change(text)}
      placeholder={t('Enter your ElevenLabs API key here')}
      style={styles.field}
    />
  );
}

/**
 * The flex of words limits the text to the width beside the icon, so it wraps there instead of
 * running past the edge.
 */
const styles = StyleSheet.create({
  account: { gap: space.m, paddingHorizontal: space.l },
  field: {
    minHeight: 48,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.fieldLine,
    backgroundColor: shade(0.5),
  },
  hint: { flexDirection: 'row', gap: space.s },
  words: { flex: 1 },
  link: { color: colour.hyperlink, textDecorationLine: 'underline' },
});
