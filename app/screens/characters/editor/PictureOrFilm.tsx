import { StyleSheet } from 'react-native';
import { ChatBgVideoPlayer } from '../../../components/message/ChatBgVideoPlayer.web.tsx';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { isFilm } from '../../../services/utils/pickedImages.ts';

/** Fills its box, as it will fill the chat. */
export const PictureOrFilm = ({ source, side }: { source: string; side: number }) =>
  isFilm(source) ? (
    <ChatBgVideoPlayer videoUri={source} />
  ) : (
    <AppImage source={source} side={side} style={StyleSheet.absoluteFill} />
  );
