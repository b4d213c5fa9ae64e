import { StyleSheet } from 'react-native';
import { eveningSky } from '../../../design/theme.ts';
import { isVideo } from '../../services/utils/pickedImages.ts';
import { FadeInImageBackground } from '../pictures/FadeInImageBackground.tsx';
import { Gradient } from '../pictures/Gradient.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** The background of an animated avatar has a picture of the same name. */
const pictureOf = (background: string) => background.replace(/^rive-(.+)/, 'characters/$1_chatbg.jpg');
const isPicture = (background: string) => background !== 'none' && !isVideo(background);

/** The character's background picture, or a default gradient. */
export function CharacterBackground({ view }: { view: ChatView }) {
  const background = useChat(view, (state) => state.background);
  return isPicture(background) ? (
    <FadeInImageBackground source={pictureOf(background)} fallback="dark_bg.jpg" />
  ) : (
    <Gradient colors={eveningSky} style={StyleSheet.absoluteFill} />
  );
}
