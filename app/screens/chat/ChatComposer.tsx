import { useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Attachments } from '../../components/chat/Attachments.tsx';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { focusField, hideKeyboard } from '../../components/chat/hideKeyboard.web.ts';
import { LoadingCover } from '../../components/chat/LoadingCover.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { Composer, ComposerCover } from '../../components/controls/Composer.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { isVisible } from '../../services/utils/text.ts';
import { QuickPromptList } from './QuickPromptList.tsx';

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

interface ComposerProps extends Props {
  /** The focus stays in the messages, where one was edited or deleted. */
  keepsFocus?: boolean;
}

/** The message field, and what covers it during loading, replies and voice chat. */
export function ChatComposer({ view, navigation, keepsFocus }: ComposerProps) {
  const { session } = view;
  const text = useChat(view, (state) => state.inputText);
  const isEmpty = useChat(view, ({ inputText, attachedImage }) => !isVisible(inputText) && !attachedImage);
  const enterSends = useChat(view, (state) => state.enterKeySends);
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const loading = useChat(view, ({ phase }) => phase === 'loading');
  const offersPrompts = useChat(view, ({ entries, quickPrompts }) => !entries.length && quickPrompts.length > 0);
  const voice = useChat(view, (state) => state.voice);
  const showsPrompts = useStore(view.store, (state) => state.showsQuickPrompts);

  useEffect(() => {
    if (busy) hideKeyboard();
  }, [busy]);
  useEffect(() => {
    if (busy || voice.isOn) view.showQuickPrompts(false);
  }, [busy, voice.isOn, view]);

  return (
    <View style={styles.foot}>
      <Composer
        field={keepsFocus ? undefined : focusField}
        value={text}
        onChangeText={(changed) => session.setInput(changed)}
        onEdit={(change) => session.markPasted(change)}
        onSend={() => session.sendMessage()}
        onAdd={() => view.show({ kind: 'actions' })}
        placeholder={t('Type your message here')}
        enterSends={enterSends}
        busy={busy}
        waits={loading || isEmpty}
        above={
          <>
            <QuickPromptList view={view} />
            <Attachments view={view} />
          </>
        }
        tools={
          <>
            {offersPrompts && !voice.isOn ? (
              <IconButton
                icon={showsPrompts ? 'ph:lightbulb-fill' : 'ph:lightbulb'}
                label="Quick Prompts"
                touchMargin={3}
                style={styles.tool}
                aria-expanded={showsPrompts}
                color={showsPrompts ? colour.primary : colour.secondaryText}
                onPress={() => view.showQuickPrompts(!showsPrompts)}
              />
            ) : null}
            <IconButton
              icon="ph:waveform"
              label="Voice chat"
              touchMargin={3}
              style={styles.tool}
              color={colour.secondaryText}
              onPress={() => session.talk((talk) => talk.startVoiceChat())}
            />
          </>
        }
        action={voice.isOn ? pauseOrPlay(view, voice.isPaused) : undefined}
        cover={<ComposerCovers view={view} navigation={navigation} />}
      />
    </View>
  );
}

const pauseOrPlay = ({ session }: ChatView, isPaused: boolean) =>
  isPaused
    ? {
        icon: 'ph:play-fill' as const,
        label: 'Resume',
        onPress: () => session.talk((talk) => talk.resumeVoiceChatMode()),
      }
    : {
        icon: 'ph:pause-fill' as const,
        label: 'Pause',
        onPress: () => session.talk((talk) => talk.pauseVoiceChatMode()),
      };

function ComposerCovers({ view, navigation }: Props) {
  const { session } = view;
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const isStopping = useChat(view, ({ phase }) => phase === 'stopping');
  const loading = useChat(view, ({ phase }) => phase === 'loading');
  const { isOn, isListening, isPushToTalk } = useChat(view, (state) => state.voice);
  if (loading) return <LoadingCover store={session.store} navigation={navigation} />;
  if (isOn && isListening)
    return <HoldToTalk {...{ view, navigation }}>{t('Hold to continue speaking...')}</HoldToTalk>;
  if (isOn) {
    return (
      <ComposerCover icon="ph:stop-fill" tone="danger" onPress={() => session.talk((talk) => talk.stopVoiceChatMode())}>
        {t('Stop Voice Chatting')}
      </ComposerCover>
    );
  }
  if (busy) {
    return (
      <ComposerCover icon="ph:stop-fill" onPress={() => session.stopGenerating()}>
        {t(isStopping ? 'Stopping...' : 'Stop')}
      </ComposerCover>
    );
  }
  if (isPushToTalk) return <HoldToTalk {...{ view, navigation }}>{t('Push to talk; release to send')}</HoldToTalk>;
  return null;
}

function HoldToTalk({ view, navigation, children }: Props & { children: string }) {
  const { session } = view;
  const freeDrawer = useRef(() => {});
  useEffect(() => () => freeDrawer.current(), []);
  const release = () => {
    freeDrawer.current();
    session.talk((talk) => talk.onStopHoldToContinueSpeaking());
  };
  return (
    <ComposerCover
      icon="ph:microphone-fill"
      tone="good"
      onPressIn={() => {
        freeDrawer.current = disableDrawerOnEntry(navigation);
        session.talk((talk) => talk.holdToSpeak());
      }}
      onPressOut={release}
    >
      {children}
    </ComposerCover>
  );
}

const styles = StyleSheet.create({
  foot: { paddingTop: space.xs, paddingBottom: 25 },
  // Narrow, so that the placeholder fits beside two of them.
  tool: { width: 38 },
});
