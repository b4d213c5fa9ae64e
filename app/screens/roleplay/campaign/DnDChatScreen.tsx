/*
 * Runs the chat screen of one tabletop game. The screen creates a single CampaignChat, opens and
 * closes it with its own life, and hands it to the message list and the input. Both read the
 * game's store and call its methods, so no chat state is kept in the components. The store's phase
 * decides whether the input is free, covered by a stop button or covered by a note about whose
 * turn it is.
 */
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { eveningSky, space } from '../../../../design/theme.ts';
import { useProgress } from '../../../components/chat/useLoading.ts';
import { Composer, ComposerCover } from '../../../components/controls/Composer.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { ChatLines } from '../../../components/message/ChatLines.tsx';
import { ChatTitle } from '../../../components/message/ChatTitle.tsx';
import { PerformanceBox } from '../../../components/message/PerformanceBox.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import { goBackOrHome } from '../../../components/navigation/goBackOrHome.ts';
import { openRequestedScreen } from '../../../components/navigation/openRequestedScreen.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../../components/navigation/useExitConfirmation.ts';
import { DarkOverlay } from '../../../components/pictures/DarkOverlay.tsx';
import { Gradient } from '../../../components/pictures/Gradient.tsx';
import { t } from '../../../i18n/translation.ts';
import { CampaignChat } from '../../../services/chat/campaign/CampaignChat.ts';
import { USER } from '../../../services/chat/campaign/seenBy.ts';
import { isModelsTurn } from '../../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage } from '../../../services/chat/turns/ChatState.ts';
import { CampaignLine } from './CampaignLine.tsx';

/** A tabletop game. The model plays the game master and all other players. */
export default function DnDChatScreen({ navigation, route }: ScreenProps<'DnDChatScreen'>) {
  // The initialiser runs only at the first render, so the game survives later ones. Route params
  // that change while the screen is mounted don't reach it.
  const [game] = useState(
    () =>
      new CampaignChat(route.params.campaign, {
        onRequest: (request) => openRequestedScreen(request, navigation, route.key),
      }),
  );
  // Both calls are asynchronous and nobody waits for them here. The clean-up starts the closing
  // when the screen unmounts.
  useEffect(() => {
    void game.open();
    return () => void game.close();
  }, [game]);
  // addListener returns its unsubscribe function, which the effect passes on as its clean-up.
  useEffect(() => navigation.addListener('focus', () => void game.comeBack()), [game, navigation]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useExitConfirmation(navigation, game, false);
  return (
    <Screen>
      <Gradient colors={eveningSky} style={StyleSheet.absoluteFill} />
      <DarkOverlay opacity={0.7} />
      <Game game={game} />
      <ChatTitle title="DnD" onBack={goBackOrHome(navigation)} />
      <PerformanceBox store={game.store} />
      <View style={styles.foot}>
        <Words game={game} />
      </View>
    </Screen>
  );
}

interface Props {
  game: CampaignChat;
}

function Game({ game }: Props) {
  // A single entry doesn't count as a begun game. Until a second one arrives, the newest line
  // doesn't get permanently visible action buttons.
  const hasBegun = useStore(game.store, ({ entries }) => entries.length > 1);
  // CampaignLine is memoised and row keeps its identity until the game or hasBegun changes, so a
  // store update doesn't by itself give the list a new row function.
  const row = useCallback(
    (key: string, entry: ChatMessage | null, isNewest: boolean) => (
      <CampaignLine key={key} game={game} entry={entry} isNewest={isNewest && hasBegun} />
    ),
    [game, hasBegun],
  );
  return <ChatLines chat={game} row={row} />;
}

function Words({ game }: Props) {
  const { phase, inputText, enterKeySends, speakerId, doing } = useStore(
    game.store,
    useShallow((state) => ({
      phase: state.phase,
      inputText: state.inputText,
      enterKeySends: state.enterKeySends,
      speakerId: state.speakerId,
      doing: state.doing,
    })),
  );
  const { share, left } = useProgress(game.store);
  // The two flags overlap, and the cover tests isStoppable first. The second cover, which has no
  // stop button, is therefore left for phases that belong neither to the user nor to the model.
  const isWaiting = phase !== "user's turn";
  const isStoppable = isModelsTurn(phase);
  // While doing is 'DM replying', the USER participant is looked up, whatever speakerId holds.
  // Without a match the name below is empty.
  const speaker = game.participants.find(({ id }) => id === (doing === 'DM replying' ? USER : speakerId));
  // For a speaker called Mira this gives "Mira's turn..." in English, directly followed by the
  // text in left.
  const turn = `${t("{{name}}'s turn...", { name: speaker?.name ?? '' })}${left}`;
  return (
    <Composer
      value={inputText}
      onChangeText={(text) => game.setInput(text)}
      onSend={() => void game.sendMessage()}
      placeholder={t('Type your message here')}
      enterSends={enterKeySends}
      busy={isWaiting}
      cover={
        isStoppable ? (
          <ComposerCover
            icon="ph:stop-fill"
            share={share}
            detail={`${turn} (${t(doing)})`}
            onPress={() => void game.stopGenerating()}
          >
            {t(phase === 'stopping' ? 'Stopping...' : 'Stop')}
          </ComposerCover>
        ) : isWaiting ? (
          <ComposerCover share={share} detail={`(${t(doing)})`}>
            {turn}
          </ComposerCover>
        ) : null
      }
    />
  );
}

const styles = StyleSheet.create({ foot: { paddingTop: space.xs, paddingBottom: 25 } });
