/*
 * Lets the user choose a character and start the game with it. Until the game state has its
 * characters there is just a spinner. While the opponent's chat is busy, a progress display
 * replaces the start button, so a second start can't be pressed meanwhile. A missing language
 * model adds a hint whose action the parent handles through `onModel`.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { Text } from '../../../../design/Text.tsx';
import { onPicture, space } from '../../../../design/theme.ts';
import { SelectCharacters } from '../../../components/controls/SelectCharacters.tsx';
import { Body } from '../../../components/layout/Body.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { ModelHint } from '../../../components/layout/ModelHint.tsx';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import { LocalisedText } from '../../../components/text/LocalisedText.tsx';
import { t } from '../../../i18n/translation.ts';
import type { ChessGame } from '../../../services/chess/ChessGame.ts';
import { formatDecimals } from '../../../services/utils/numbers.ts';

/**
 * Each paragraph is also its React key, so no two may be equal.
 */
const EXPLANATION = [
  'As you all know, LLMs are terrible at chess.',
  "But with some clever prompting, you can get them to play a reasonable game. However, it's true advantage lies in the fact that it's a LANGUAGE MODEL.",
  'Which means it will distract you with unrelenting trash-talk and gaslight you into thinking you are losing.',
];

/** Selects the opponent before the game. */
export function OpponentChoice({ game, onModel }: { game: ChessGame; onModel: () => void }) {
  const { characters, needsModel } = useStore(game.state);
  // `progress` is a fraction: 0.25 is shown as 25 percent. At 0 a blank is rendered instead, which
  // keeps the line's height and so avoids a jump when the first number appears.
  const { isBusy, progress } = useStore(game.opponentChat.state);
  // Undefined until a character is selected. The start button works even then and passes undefined
  // on to `startGame`.
  const [chosen, setChosen] = useState<string>();
  // This return must stay below the hooks, because React needs the same hooks in each render.
  if (!characters) return <Spinner fills />;
  return (
    <Body gap={space.xl}>
      {needsModel ? (
        <ModelHint onChoose={onModel}>
          {t('Your opponent needs a language model on this device to think of moves.')}
        </ModelHint>
      ) : null}
      <SelectCharacters chars={characters} onSelect={([id]) => setChosen(id)} />
      <LocalisedText as="note" style={onPicture}>
        Only characters with personalities are shown.
      </LocalisedText>
      {isBusy ? (
        <View style={styles.loading}>
          <Spinner />
          <Text as="label" style={onPicture}>
            {progress > 0 ? `${formatDecimals(progress * 100, 2)}%` : ' '}
          </Text>
        </View>
      ) : (
        <Button onPress={() => void game.startGame(chosen)}>{t('Start Game')}</Button>
      )}
      <View style={styles.explanation}>
        {EXPLANATION.map((text) => (
          <LocalisedText key={text} style={onPicture}>
            {text}
          </LocalisedText>
        ))}
      </View>
      <Hint tone="warning">
        {t('Initialising the prompt may take up to a minute. You only need to do this once per character.')}
      </Hint>
    </Body>
  );
}

const styles = StyleSheet.create({
  loading: { alignItems: 'center' },
  explanation: { gap: space.m },
});
