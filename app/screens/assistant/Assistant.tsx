/*
 * Runs a chat as a card that slides up from the bottom, over whatever is behind it. One
 * ChatSession is created for the life of the card and wrapped in a ChatView, which all the parts
 * below receive and read their state from. The session can't navigate by itself: it sends
 * requests, which are turned into opening a link, opening a screen or reloading the chat. A reload
 * hands the caller new parameters together with a snapshot, from which the next card can carry on
 * without sliding in again.
 */
import { useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { colour } from '../../../design/theme.ts';
import { Attachments } from '../../components/chat/Attachments.tsx';
import { CharacterBackground } from '../../components/chat/CharacterBackground.tsx';
import { ChatActions } from '../../components/chat/ChatActions.tsx';
import { ChatDialogs } from '../../components/chat/ChatDialogs.tsx';
import { ChatView } from '../../components/chat/ChatView.ts';
import { InterimResults } from '../../components/chat/InterimResults.tsx';
import { Messages } from '../../components/chat/Messages.tsx';
import { StatusLine } from '../../components/chat/StatusLine.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { useLoading } from '../../components/chat/useLoading.ts';
import type { Target } from '../../components/navigation/routes.ts';
import { DarkOverlay } from '../../components/pictures/DarkOverlay.tsx';
import { isMotionReduced } from '../../components/theme/reducedMotion.ts';
import { t } from '../../i18n/translation.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { type ChatSnapshot, takeSnapshot } from '../../services/chat/session/chatSnapshot.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import { AssistantBar } from './AssistantBar.tsx';

interface Props {
  params: ChatScreenParams;
  /** The same chat, before it was reloaded. */
  snapshot?: ChatSnapshot;
  /**
   * The caller has to mount a new card with these values, because an open session doesn't take in
   * changed parameters.
   */
  onReload: (params: ChatScreenParams, snapshot: ChatSnapshot) => void;
  onOpenScreen: (target: Target) => void;
}

/** The card at the bottom. Without messages only its bar is visible. */
export function Assistant(props: Props) {
  const { params } = props;
  const view = useOverlay(props);
  // A reply that has started counts as talk even while its text is still empty, so the card fills
  // in before the first words.
  const hasTalk = useChat(view, ({ entries, streaming }) => entries.length > 0 || streaming !== null);
  // With a snapshot the card starts in its final place, so a reload doesn't look like a second
  // opening.
  const below = useRising(props.snapshot ? 0 : RISE);
  return (
    <View style={styles.place}>
      <Animated.View style={[styles.card, hasTalk && styles.filled, { transform: [{ translateY: below }] }]}>
        {hasTalk ? (
          <>
            <Ground view={view} />
            <Messages view={view} character={params.character} inCard />
          </>
        ) : null}
        <InterimResults view={view} />
        <Status view={view} />
        <Attachments view={view} />
        <AssistantBar view={view} name={params.character.charCard.data.name} />
      </Animated.View>
      <ChatActions view={view} />
      <ChatDialogs view={view} />
    </View>
  );
}

/** The status of the voice chat, or of loading when a typed text covers that in the bar. */
function Status({ view }: { view: ChatView }) {
  const { words } = useLoading(view.session.store);
  // The bar itself shows the loading words while its field is empty. They move up here as soon as
  // something is typed, so they are never shown twice.
  const waits = useChat(view, ({ phase, inputText }) => phase === 'loading' && inputText !== '');
  const status = useChat(view, ({ voice }) => voice.status);
  // The voice status comes first, then the loading words, then nothing.
  return <StatusLine>{status ? t(status) : waits ? words : null}</StatusLine>;
}

/** The character's background, darkened, with a light above the bar. */
function Ground({ view }: { view: ChatView }) {
  const opacity = useChat(view, (state) => state.coverOpacity);
  return (
    <View style={styles.ground}>
      <CharacterBackground view={view} />
      <DarkOverlay opacity={opacity} />
      <View style={styles.light} />
    </View>
  );
}

/** Creates the session, and closes it with the card. It only leaves for screens that the user has asked for. */
function useOverlay({ params, snapshot, onReload, onOpenScreen }: Props): ChatView {
  // The session must be created just once, so it is made in the state initialiser. It keeps the
  // parameters and callbacks of the first render.
  const [view] = useState(() => {
    const opened = new ChatSession({
      params,
      variant: 'overlay',
      snapshot,
      // The handler refers to the session that is still being constructed here, so a reload
      // request may only arrive after the constructor has returned.
      onRequest(request) {
        if (request.kind === 'open link') return LinkService.openLink(request.link);
        // The default comes before the spread: a request with its own params keeps them, and one
        // without still has the key.
        if (request.kind === 'open') return onOpenScreen({ params: undefined, ...request } as Target);
        // Requests to close are ignored, as are those for any screen but the chat.
        if (request.kind === 'close' || request.screen !== 'ChatScreen') return;
        // The snapshot is taken now, while the old session is still open, because unmounting this
        // card closes it.
        onReload(request.params, takeSnapshot(opened.store.getState()));
      },
    });
    return new ChatView(opened);
  });
  const { session } = view;
  // Opening waits for the mount and closing belongs to the unmount. The cleanup doesn't wait for
  // close to finish.
  useEffect(() => {
    session.open();
    return () => void session.close();
  }, [session]);
  return view;
}

/**
 * How far below its place, in pixels, the card starts.
 */
const RISE = 200;

function useRising(from: number): Animated.Value {
  // With reduced motion the start equals the target of 0, so the spring below runs without any
  // visible movement.
  const [below] = useState(() => new Animated.Value(isMotionReduced() ? 0 : from));
  useEffect(() => {
    Animated.spring(below, { toValue: 0, friction: 8, tension: 60, useNativeDriver: false }).start();
  }, [below]);
  return below;
}

/**
 * Shared by the card and its background, as the background is clipped separately and would
 * otherwise stick out at the corners.
 */
const CORNER = 30;

/**
 * The outer area lets touches through to what lies behind; only the card and other children catch
 * them. The card grows with its messages up to three quarters of the height. The light is a CSS
 * gradient, which the style types don't cover, hence the cast.
 */
const styles = StyleSheet.create({
  place: { flex: 1, justifyContent: 'flex-end', padding: 10, paddingBottom: 20, pointerEvents: 'box-none' },
  card: { maxHeight: '75%', padding: 10 },
  filled: {
    borderRadius: CORNER,
    borderWidth: 1,
    borderColor: colour.tintLine,
    backgroundColor: colour.background,
    boxShadow: `0 0 40px ${colour.light}`,
  },
  ground: { ...StyleSheet.absoluteFill, borderRadius: CORNER, overflow: 'hidden' },
  light: {
    ...StyleSheet.absoluteFill,
    backgroundImage: `radial-gradient(90% 45% at 50% 100%, ${colour.tint}, transparent)`,
  } as object,
});
