import { StyleSheet } from 'react-native';
import { isFilm } from '../../services/utils/pickedImages.ts';
import { FadeInImageBackground } from '../pictures/FadeInImageBackground.tsx';
import { Gradient } from '../pictures/Gradient.tsx';
import { eveningSky } from '../theme/theme.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Some characters name something else than a picture here. An animated one has a painted room too. */
const roomOf = (background: string) => background.replace(/^rive-(.+)/, 'characters/$1_chatbg.jpg');
const isPicture = (background: string) => background !== 'none' && !isFilm(background);

/** Where the character is. Who has no place of his own talks under an evening sky. */
export function Room({ view }: { view: ChatView }) {
  const background = useChat(view, (state) => state.background);
  return isPicture(background) ? (
    <FadeInImageBackground source={roomOf(background)} fallback="dark_bg.jpg" />
  ) : (
    <Gradient colors={eveningSky} style={StyleSheet.absoluteFill} />
  );
}
