/*
 * Provides the assistant's input row: a button for chat actions, the message field and two
 * switches for voice. Nothing typed is kept here; each change goes to the session and comes back
 * through the chat state. While the engine loads, a progress layer lies behind the field, and its
 * words and the placeholder take turns so that they don't overlap. Sending also restarts an engine
 * that has failed.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { brightEdge, colour, delayed, space } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { focusField, hideKeyboard } from '../../components/chat/hideKeyboard.web.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { useLoading } from '../../components/chat/useLoading.ts';
import { TextField } from '../../components/controls/TextField.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

/** The message field of the assistant. Messages are sent with the keyboard. */
export function AssistantBar({ view, name }: { view: ChatView; name: string }) {
  const { session } = view;
  // The parent's status line reads the same text to decide where the loading words go, so both
  // must agree on what counts as empty.
  const text = useChat(view, (state) => state.inputText);
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const loading = useChat(view, ({ phase }) => phase === 'loading');
  const talks = useChat(view, ({ voice }) => voice.isOn);
  const speaks = useChat(view, ({ voice }) => voice.speaksResponses);

  // Runs when the model's turn begins, and so gives the space of the keyboard to the answer. It
  // does nothing when the turn ends, so the keyboard doesn't come back by itself.
  useEffect(() => {
    if (busy) hideKeyboard();
  }, [busy]);

  // Reads the error from the store at the moment of sending, so the bar needn't redraw when it
  // changes. The restart is requested before the message, which is then sent either way.
  const send = () => {
    // The settings can't be opened from here, so the engine is simply started again.
    if (session.store.getState().engineError !== null) session.comeBack();
    session.sendMessage();
  };

  // Also serves as the field's spoken label, which stays in place while the visible placeholder is
  // blanked during loading.
  const placeholder = t('Ask {{name}}', { name });
  return (
    <Gradient colors={brightEdge} angle={90} style={styles.edge}>
      <View style={styles.bar}>
        {loading ? <Loading view={view} isWritten={text !== ''} /> : null}
        <IconButton icon="ph:plus" label="Chat actions" onPress={() => view.show({ kind: 'actions' })} />
        <TextField
          ref={focusField}
          value={text}
          onChangeText={(changed) => session.setInput(changed)}
          onEdit={(change) => session.markPasted(change)}
          onSubmitEditing={send}
          submitBehavior="submit"
          multiline
          numberOfLines={1}
          enterKeyHint="send"
          placeholder={loading ? '' : placeholder}
          aria-label={placeholder}
          style={[styles.input, !text && styles.empty]}
        />
        <Toggle
          icon={talks ? 'ph:microphone-fill' : 'ph:microphone'}
          label="Voice chat"
          isOn={talks}
          onPress={() => session.talk((voice) => (talks ? voice.stopVoiceChatMode() : voice.startVoiceChat()))}
        />
        <Toggle
          icon="ph:waveform"
          label="Speak Responses"
          isOn={speaks}
          onPress={() => session.talk((voice) => voice.toggleTTSMode())}
        />
      </View>
    </Gradient>
  );
}

interface ToggleProps {
  icon: IconName;
  label: string;
  isOn: boolean;
  onPress: () => void;
}

/**
 * Takes isOn out of the props, since the button knows only aria-pressed, colour and style. The
 * icon turns black when on, to stand out from the lit background.
 */
const Toggle = ({ isOn, ...rest }: ToggleProps) => (
  <IconButton {...rest} aria-pressed={isOn} color={isOn ? colour.black : undefined} style={isOn && styles.on} />
);

/** Load progress behind the message field, where the user can already type. */
function Loading({ view, isWritten }: { view: ChatView; isWritten: boolean }) {
  // A missing share counts as 0, so the bar starts empty. The width is capped: 0.4 gives 40%,
  // while 1.2 stays at 100%. Once the user writes, only the words disappear and the coloured share
  // remains.
  const { share = 0, words, detail } = useLoading(view.session.store);
  return (
    <View style={styles.loading}>
      <View style={[styles.share, { width: `${Math.min(share, 1) * 100}%` }]} />
      {isWritten ? null : (
        <View style={styles.words}>
          <Text as="strong" numberOfLines={1}>
            {words}
          </Text>
          {detail ? (
            <Text as="small" numberOfLines={1}>
              {detail}
            </Text>
          ) : null}
        </View>
      )}
    </View>
  );
}

/**
 * Used to keep the loading words clear of the buttons: one on the left, two on the right.
 */
const BUTTON = 44;
/**
 * Half of it is the corner radius, which makes the ends round at the minimum height. With several
 * lines the bar grows, but the radius stays at 26.
 */
const HEIGHT = 52;
/**
 * Thickness of the gradient line. It is added to the outer radius, 26 + 2 = 28, so both curves run
 * parallel.
 */
const EDGE = 2;

/**
 * The loading layer ignores touches, so the field and buttons above it keep working. Its share is
 * clipped to the round ends. The no-wrap style applies only while the field is empty, because real
 * text has to wrap, and grows the field up to 140 before it scrolls.
 */
const styles = StyleSheet.create({
  edge: { padding: EDGE, borderRadius: HEIGHT / 2 + EDGE },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    minHeight: HEIGHT,
    paddingHorizontal: space.xs,
    borderRadius: HEIGHT / 2,
    backgroundColor: colour.night,
  },
  input: { flex: 1, maxHeight: 140, paddingVertical: 10 },
  // The placeholder must not wrap to a second line.
  empty: { whiteSpace: 'nowrap', overflow: 'hidden' } as object,
  on: { backgroundColor: colour.lit },
  loading: {
    ...StyleSheet.absoluteFill,
    borderRadius: HEIGHT / 2,
    overflow: 'hidden',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  share: { position: 'absolute', left: 0, top: 0, bottom: 0, backgroundColor: colour.mine },
  words: { ...delayed, marginLeft: BUTTON + space.s, marginRight: 2 * BUTTON + space.m },
});
