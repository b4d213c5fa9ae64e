/*
 * Shows one chess game in two phases: first the choice of an opponent, then the table with that
 * opponent. Both phases get the same game object, which lives as long as the screen, so a change
 * made in the choice reaches this component through the game's stores and switches the view.
 * Loading follows focus, while closing follows unmounting.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../../components/navigation/useExitConfirmation.ts';
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { ChessGame } from '../../../services/chess/ChessGame.ts';
import { isVideo } from '../../../services/utils/pickedImages.ts';
import { GameTable } from './GameTable.tsx';
import { OpponentChoice } from './OpponentChoice.tsx';

/** Some chats have an animated background or a film. Then the other background is used. */
const backgroundOf = ({ chatBackgroundImage, backgroundImageName }: Character) =>
  /^(none$|rive-|$)/.test(chatBackgroundImage) || isVideo(chatBackgroundImage)
    ? backgroundImageName
    : chatBackgroundImage;

export default function ViduvuzUredaAppScreen({ navigation }: ScreenProps<'ViduvuzUredaAppScreen'>) {
  // The initialiser function runs only on the first render. Passing a new game directly would
  // construct one on each render.
  const [game] = useState(() => new ChessGame());
  const opponent = useStore(game.state, (state) => state.opponent);
  const hasStarted = useStore(game.opponentChat.state, (state) => state.hasStarted);
  // Only the cleanup does work here, so the game closes when the screen unmounts, not when another
  // screen covers it.
  useEffect(() => () => game.close(), [game]);
  // Loads again, because the user may return from selecting a model.
  useFocusEffect(useCallback(() => void game.load().catch(console.error), [game]));
  useExitConfirmation(navigation, game, false);
  // Both parts are needed: an opponent whose chat has not started still leaves the choice on
  // screen. Testing this value also narrows the opponent to non-null below.
  const plays = hasStarted && opponent;
  return (
    <Screen picture={plays ? backgroundOf(opponent) : 'apps/viduvuzureda/thumbnail.jpg'} focus="80%" cover={0.7}>
      <Header title="Viduvuz Ureda" text={t('Select a character to play with!')} onBack={navigation.goBack} />
      {plays ? (
        <GameTable game={game} opponent={opponent} />
      ) : (
        <OpponentChoice game={game} onModel={() => navigation.navigate('InferenceSettingsScreen')} />
      )}
    </Screen>
  );
}
