import { StyleSheet } from 'react-native';
import { ChatBgVideoPlayer } from '../../../components/message/ChatBgVideoPlayer.web.tsx';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { isVideo } from '../../../services/utils/pickedImages.ts';

/** Fills its parent, as it will fill the chat. */
export const PictureOrVideo = ({ source, side }: { source: string; side: number }) =>
  isVideo(source) ? (
    <ChatBgVideoPlayer videoUri={source} />
  ) : (
    <AppImage source={source} side={side} style={StyleSheet.absoluteFill} />
  );
