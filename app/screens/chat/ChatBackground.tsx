import { Cover } from '../../components/Cover.tsx';
import { FadeInImageBackground } from '../../components/FadeInImageBackground.tsx';
import { ChatBgVideoPlayer } from '../../components/message/ChatBgVideoPlayer.web.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Some characters name something else than a picture here. */
const isPicture = (background: string) => background !== 'none' && !/^rive-|\.mp4$/.test(background);

/** The character's room, darkened behind the talk. */
export function ChatBackground({ view }: { view: ChatView }) {
  const background = useChat(view, (state) => state.background);
  const video = useChat(view, (state) => state.backgroundVideo);
  const opacity = useChat(view, (state) => state.coverOpacity);
  return (
    <>
      {isPicture(background) ? <FadeInImageBackground source={background} fallback="dark_bg.jpg" /> : null}
      {video ? <ChatBgVideoPlayer videoUri={video} /> : null}
      <Cover opacity={opacity} />
    </>
  );
}
