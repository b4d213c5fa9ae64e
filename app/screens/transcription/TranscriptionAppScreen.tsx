/*
 * Lets the user turn speech or an audio file into text. One Transcription object does the work and
 * holds the state; the screen opens it with the interface language, closes it on leaving and
 * otherwise calls its methods and draws its store. Until the store says it is loaded, a spinner
 * stands in for the controls. Transcript reads the same store and shows the text, and
 * AudioFileDialog comes between the file button and the processing of a file.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, glyphOnFill, onPicture, radius, space } from '../../../design/theme.ts';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { useCopy } from '../../components/controls/useCopy.ts';
import { useGlobalState } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { tell } from '../../services/utils/alerts.ts';
import { Transcription } from '../../services/voice/transcription/Transcription.ts';
import { LanguageButton } from '../translator/LanguageButton.tsx';
import { AudioFileDialog } from './AudioFileDialog.tsx';

/**
 * The placeholder is part of the string to translate, so each language can put the link where its
 * sentence needs it.
 */
const SETTINGS =
  'Offline transcription uses the STT (speech-to-text) engine under the hood. Settings can be configured in the {{app}} mini-app.';
/** In pixels: so near its end, the transcript follows the newest words. */
const END = 150;
/** Marks the position of the link in the text. */
const LINK = '\n';

/** Transcribes speech or an audio file. */
export default function TranscriptionAppScreen({ navigation }: ScreenProps<'TranscriptionAppScreen'>) {
  const { uiLanguage } = useGlobalState().globalState;
  // The object is created once and survives every render, so the recording and the text stay with
  // it until the screen goes.
  const [transcription] = useState(() => new Transcription());
  const { isLoaded, status, isReady, hasFailed, isRecording } = useStore(transcription.state);
  const [isChoosingFile, setIsChoosingFile] = useState(false);
  // A new interface language runs this again: React calls the cleanup first, so the same object is
  // closed and then opened with the new language.
  useEffect(() => {
    transcription.open(uiLanguage).then((isOpen) => {
      // If opening yields false, the voice chat screen takes the place of this one. With replace
      // instead of navigate, going back does not return to a screen that could not open.
      if (!isOpen) navigation.replace('VoiceChatAppScreen');
    });
    // React does not wait for a cleanup, so the promise is dropped, and a failure to close is
    // merely logged.
    return () => void transcription.close().catch(console.warn);
  }, [transcription, uiLanguage, navigation]);
  // A line break is filled in for the app name and the text is cut there. In English this gives "…
  // can be configured in the " and " mini-app.", and the link is drawn between the two. Only the
  // first two pieces are used, so a translation must not contain a line break of its own.
  const [before, after] = t(SETTINGS, { app: LINK }).split(LINK);
  const notice = (message: string) => tell('Notice', message);
  // Recording needs isReady, and the file button is also disabled during a recording, so the two
  // sources are not started together from here. The empty view to the left of the record button is
  // as wide as the one holding the file button, which keeps the record button in the middle. The
  // translation switch has a fixed value of false: pressing it shows a notice and it stays off.
  return (
    <Screen picture={findApp('TranscriptionAppScreen')?.thumbnail} cover={0.7}>
      <Header
        title={t('Offline Transcription')}
        text={t('Record audio and transcribe in real-time')}
        onBack={navigation.goBack}
      />
      {isLoaded ? (
        <Body>
          <View style={styles.desk}>
            <View style={styles.source}>
              <Text as="strong" style={onPicture}>
                {t('Source Language:')}
              </Text>
              <LanguageButton
                name={t('English')}
                onPress={() => notice('Only listening in english is supported for now')}
              />
            </View>
            <Transcript transcription={transcription} />
            <Text as="note" aria-live="polite" style={[onPicture, styles.status]}>
              {t(status)}
            </Text>
            {hasFailed ? (
              <Button icon="ph:gear-six" onPress={() => navigation.navigate('VoiceChatAppScreen')}>
                {t('Voice Chat')}
              </Button>
            ) : null}
            <View style={styles.buttons}>
              <View style={styles.side} />
              <Press
                aria-label={t(isRecording ? 'Stop' : 'Record')}
                disabled={!isReady}
                onPress={() => void transcription.toggleRecording()}
                style={[styles.record, isRecording && styles.recording]}
              >
                <View style={glyphOnFill}>
                  <Icon name={isRecording ? 'ph:stop-fill' : 'ph:microphone-fill'} size={32} />
                </View>
              </Press>
              <View style={styles.side}>
                <IconButton
                  icon="mdi:file-cog"
                  label="Transcribe Audio File"
                  hasBackground
                  disabled={!isReady || isRecording}
                  onPress={() => setIsChoosingFile(true)}
                />
              </View>
            </View>
          </View>
          <Section title={t('Real-time Translation')}>
            <Group>
              <SwitchRow
                label={t('Enable Translation')}
                value={false}
                onValueChange={() => notice('This feature is coming soon!')}
              />
            </Group>
          </Section>
          <Section title={t('Settings')}>
            <Text as="note" style={onPicture}>
              {before}
              <Text as="note" role="link" onPress={() => navigation.navigate('VoiceChatAppScreen')} style={styles.link}>
                {t('Voice Chat')}
              </Text>
              {after}
            </Text>
          </Section>
        </Body>
      ) : (
        <Spinner fills />
      )}
      <AudioFileDialog
        visible={isChoosingFile}
        onProcess={() => void transcription.processAudioFile()}
        onClose={() => setIsChoosingFile(false)}
      />
    </Screen>
  );
}

/**
 * Shows the transcript and, after a blank line, the partial text in a muted colour. Copying takes
 * the transcript alone, and both tools stay disabled while it is empty, even if there is partial
 * text.
 */
function Transcript({ transcription }: { transcription: Transcription }) {
  const { transcript, partial, isRecording } = useStore(transcription.state);
  const { isCopied, copy } = useCopy();
  const scroller = useRef<ScrollView>(null);
  /** The newest words are in view. They stay so until the user scrolls back. */
  const follows = useRef(false);
  // Whether to follow is kept in a ref, so scrolling causes no render and this callback can stay
  // the same while still reading the latest value. It runs whenever the content changes its size,
  // which is how new words come into view.
  const showNewest = useCallback(() => {
    if (follows.current) scroller.current?.scrollToEnd({ animated: false });
  }, []);
  // Starting a recording turns following on and jumps to the end, wherever the user had scrolled
  // to. Stopping turns it off, so the text stays put for reading. The ref must be set first,
  // because showNewest reads it.
  useEffect(() => {
    follows.current = isRecording;
    showNewest();
  }, [isRecording, showNewest]);
  const copyTranscript = async () => {
    // A falsy result means that copying failed. Success needs no message, since the copy icon
    // turns into a check mark.
    if (!(await copy(transcript))) tell('Error', 'Failed to copy text.');
  };
  // The hint about where text will appear is shown only with no transcript, no partial text and no
  // recording. During a recording the empty page stays blank.
  return (
    <View style={styles.page}>
      <ScrollView
        ref={scroller}
        style={styles.scroller}
        contentContainerStyle={styles.words}
        scrollEventThrottle={100}
        onContentSizeChange={showNewest}
        onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
          // Adding the offset to the visible height gives the lower edge of the view. With content
          // 800 high and 300 visible, following holds for offsets above 350: at 400 new words keep
          // scrolling in, at 200 the user reads undisturbed. Scrolling back down near the end
          // resumes it.
          follows.current = isRecording && contentOffset.y + layoutMeasurement.height > contentSize.height - END;
        }}
      >
        <Text selectable style={!transcript && styles.quiet}>
          {transcript || (isRecording || partial ? '' : t('Transcription will appear here...'))}
          {partial ? <Text style={styles.quiet}>{`${transcript && '\n\n'}${partial}`}</Text> : null}
        </Text>
      </ScrollView>
      <View style={styles.tools}>
        <IconButton
          icon="ph:trash"
          label={t('Clear')}
          size={20}
          disabled={!transcript}
          onPress={() => void transcription.clear()}
        />
        <IconButton
          icon={isCopied ? 'ph:check' : 'ph:copy'}
          label={t('Copy')}
          size={20}
          color={isCopied ? colour.good : undefined}
          disabled={!transcript}
          onPress={() => void copyTranscript()}
        />
      </View>
    </View>
  );
}

/**
 * The tools float over the lower right corner of the page, so the words have a bottom padding of
 * 52 to let the last line scroll clear of them. The colour in recording replaces the one in record
 * because it comes later in the style array.
 */
const styles = StyleSheet.create({
  desk: { gap: space.m },
  source: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  status: { textAlign: 'center' },
  page: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.page,
    ...elevation.card,
  },
  scroller: { minHeight: 160, maxHeight: 300 },
  words: { padding: space.l, paddingBottom: 52 },
  quiet: { color: colour.muted },
  tools: { position: 'absolute', right: space.xs, bottom: space.xs, flexDirection: 'row' },
  buttons: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.xl },
  side: { width: 44 },
  record: {
    width: 76,
    height: 76,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colour.primary,
  },
  recording: { backgroundColor: colour.danger },
  link: { color: colour.hyperlink, textDecorationLine: 'underline' },
});
