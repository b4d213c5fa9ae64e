import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Composer, ComposerCover } from '../../../components/controls/Composer.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { ChatTitle } from '../../../components/message/ChatTitle.tsx';
import { PerformanceBox } from '../../../components/message/PerformanceBox.tsx';
import { Talk, type TalkHandle } from '../../../components/message/Talk.web.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import { fulfilRequest } from '../../../components/navigation/fulfilRequest.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { useExitQuestion } from '../../../components/navigation/useExitQuestion.ts';
import { wayBack } from '../../../components/navigation/wayBack.ts';
import { Cover } from '../../../components/pictures/Cover.tsx';
import { Gradient } from '../../../components/pictures/Gradient.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { useTranslate } from '../../../components/text/useTranslate.ts';
import { eveningSky, space } from '../../../components/theme/theme.ts';
import { CampaignChat } from '../../../services/chat/campaign/CampaignChat.ts';
import { USER } from '../../../services/chat/campaign/seenBy.ts';
import { CampaignLine } from './CampaignLine.tsx';

/** A tabletop adventure: the model is the game master, and everybody but the user's own character. */
export default function DnDChatScreen({ navigation, route }: ScreenProps<'DnDChatScreen'>) {
  const translate = useTranslate();
  const [game] = useState(
    () =>
      new CampaignChat(route.params.campaign, {
        translate,
        onRequest: (request) => fulfilRequest(request, navigation),
      }),
  );
  useEffect(() => {
    void game.open();
    return () => void game.close();
  }, [game]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useExitQuestion(navigation, game);
  const leave = () => {
    game.leaveWithoutAsking();
    wayBack(navigation)();
  };
  return (
    <Screen>
      <Gradient colors={eveningSky} style={StyleSheet.absoluteFill} />
      <Cover opacity={0.7} />
      <Game game={game} />
      <ChatTitle title="DnD" onBack={leave} />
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
  const talk = useRef<TalkHandle>(null);
  const entries = useStore(game.store, (state) => state.entries);
  const growing = useStore(game.store, (state) => state.streaming?.key);
  useEffect(() => {
    if (growing) talk.current?.scrollToNewest(true);
  }, [growing]);
  const lines = useMemo(() => {
    const done = entries.map((entry, at) => (
      <CampaignLine key={entry.key} game={game} entry={entry} isNewest={at === 0 && entries.length > 1 && !growing} />
    ));
    return growing ? [...done.reverse(), <CampaignLine key={growing} game={game} entry={null} />] : done.reverse();
  }, [entries, growing, game]);
  return <Talk ref={talk} messages={lines} busy={Boolean(growing)} />;
}

/** The bar reaches the end a little before the model is ready. */
const BAR = 1.1;

function Words({ game }: Props) {
  const { t } = useTranslation();
  const { phase, inputText, enterKeySends, speakerId, doing, loadProgress, loadEstimate } = useStore(game.store);
  const isWaiting = phase !== "user's turn";
  const speaker = game.participants.find(({ id }) => id === (doing === 'DM replying' ? USER : speakerId));
  const left = loadEstimate > 0 ? ` ${t('(ETA {{seconds}}s)', { seconds: loadEstimate })}` : '';
  return (
    <Composer
      value={inputText}
      onChangeText={(text) => game.setInput(text)}
      onSend={() => void game.sendMessage()}
      placeholder={t('Type your message here')}
      enterSends={enterKeySends}
      busy={isWaiting}
      cover={
        isWaiting ? (
          <ComposerCover share={loadProgress * BAR} detail={`(${t(doing)})`}>
            {`${t("{{name}}'s turn...", { name: speaker?.name ?? '' })}${left}`}
          </ComposerCover>
        ) : null
      }
    />
  );
}

const styles = StyleSheet.create({ foot: { paddingTop: space.xs, paddingBottom: 25 } });
