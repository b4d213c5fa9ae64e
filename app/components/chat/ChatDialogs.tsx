import { Fragment, type ReactNode } from 'react';
import { useStore } from 'zustand';
import { useLastOverlay } from '../overlays/useLastOverlay.ts';
import type { ChatView, Overlay } from './ChatView.ts';
import { AddInstruction } from './dialogs/AddInstruction.tsx';
import { ChatInfo } from './dialogs/ChatInfo.tsx';
import { ChatPictures } from './dialogs/ChatPictures.tsx';
import { ChooseDocument } from './dialogs/ChooseDocument.tsx';
import type { DialogProps } from './dialogs/DialogProps.ts';
import { EditMemory } from './dialogs/EditMemory.tsx';
import { EditMessage } from './dialogs/EditMessage.tsx';
import { ReferenceContext } from './dialogs/ReferenceContext.tsx';

export function ChatDialogs({ view }: { view: ChatView }) {
  const overlay = useStore(view.store, (state) => state.overlay);
  const last = useLastOverlay(overlay);
  if (!last) return null;
  const { kind } = last.overlay;
  const common = { view, visible: last.visible, onClose: () => view.close(kind) };
  return <Fragment key={last.count}>{dialogOf(last.overlay, common)}</Fragment>;
}

function dialogOf(overlay: Overlay, common: DialogProps): ReactNode {
  switch (overlay.kind) {
    case 'instruction':
      return <AddInstruction {...common} />;
    case 'edit':
      return (
        <EditMessage
          {...common}
          edit={overlay}
          onSave={(key, edited) => common.view.session.saveMessageEdit(key, edited)}
          onEdit={(change) => common.view.session.markPasted(change)}
        />
      );
    case 'memory':
      return <EditMemory {...common} memory={overlay.memory} />;
    case 'reference':
      return <ReferenceContext {...common} text={overlay.text} />;
    case 'info':
      return <ChatInfo {...common} />;
    case 'picture':
      return <ChatPictures {...common} imgPath={overlay.imgPath} />;
    case 'documents':
      return common.visible ? <ChooseDocument {...common} /> : null;
    default:
      return null;
  }
}
