import { Fragment, type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import type { ChatView, Overlay } from './ChatView.ts';
import { AddInstruction } from './dialogs/AddInstruction.tsx';
import { ChatInfo } from './dialogs/ChatInfo.tsx';
import { ChatPictures } from './dialogs/ChatPictures.tsx';
import type { DialogProps } from './dialogs/DialogProps.ts';
import { EditMemory } from './dialogs/EditMemory.tsx';
import { EditMessage } from './dialogs/EditMessage.tsx';
import { ReferenceContext } from './dialogs/ReferenceContext.tsx';

/** The dialogs of a chat. One that is closing keeps its content until it has faded out. */
export function ChatDialogs({ view }: { view: ChatView }) {
  const overlay = useStore(view.store, (state) => state.overlay);
  const [last, setLast] = useState<{ overlay: Overlay; count: number }>();
  if (overlay && overlay !== last?.overlay) setLast({ overlay, count: (last?.count ?? 0) + 1 });
  if (!last) return null;
  const { kind } = last.overlay;
  const common = { view, visible: overlay === last.overlay, onClose: () => view.close(kind) };
  return <Fragment key={last.count}>{dialogOf(last.overlay, common)}</Fragment>;
}

function dialogOf(overlay: Overlay, common: DialogProps): ReactNode {
  switch (overlay.kind) {
    case 'instruction':
      return <AddInstruction {...common} />;
    case 'edit':
      return <EditMessage {...common} edit={overlay} />;
    case 'memory':
      return <EditMemory {...common} memory={overlay.memory} />;
    case 'reference':
      return <ReferenceContext {...common} text={overlay.text} />;
    case 'info':
      return <ChatInfo {...common} />;
    case 'picture':
      return <ChatPictures {...common} imgPath={overlay.imgPath} />;
    default:
      return null;
  }
}
