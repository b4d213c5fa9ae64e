import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { useImageAddress } from '../pictures/imageAddress.ts';

/** Repeats a video behind a chat. A new video starts when the current one has ended. */
export function ChatBgVideoPlayer({ videoUri }: { videoUri: string }) {
  const [playing, setPlaying] = useState(videoUri);
  const pending = useRef<string>(undefined);
  const { address } = useImageAddress(playing);

  useEffect(() => {
    if (videoUri !== playing) pending.current = videoUri;
  }, [videoUri, playing]);

  const goOn = (video: HTMLVideoElement) => {
    if (pending.current) {
      setPlaying(pending.current);
      pending.current = undefined;
    } else {
      video.currentTime = 0;
      video.play().catch(console.warn);
    }
  };

  return (
    // Browsers start only muted videos without a tap.
    <video
      src={address}
      autoPlay
      muted
      playsInline
      aria-hidden
      onEnded={(event) => goOn(event.currentTarget)}
      style={style}
    />
  );
}

const style: CSSProperties = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' };
