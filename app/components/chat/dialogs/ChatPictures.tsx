import { useState } from 'react';
import { chatImageAddress } from '../../../services/chat/session/chatImages.ts';
import { ImageViewer } from '../../overlays/ImageViewer.tsx';
import type { DialogProps } from './DialogProps.ts';

/** All loaded pictures of the chat, newest first, beginning with the one that was pressed. */
export function ChatPictures({ view, visible, onClose, imgPath }: DialogProps & { imgPath: string }) {
  const [paths] = useState(() =>
    view.session.store.getState().entries.flatMap((entry) => (entry.imgPath ? [entry.imgPath] : [])),
  );
  return (
    <ImageViewer
      sources={paths.map(chatImageAddress)}
      index={visible ? Math.max(0, paths.indexOf(imgPath)) : null}
      onClose={onClose}
    />
  );
}
