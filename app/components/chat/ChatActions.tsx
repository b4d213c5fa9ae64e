import { useEffect } from 'react';
import { useStore } from 'zustand';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { TileGrid, type TileProps } from '../controls/Tile.tsx';
import { BottomSheet } from '../overlays/BottomSheet.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

const STOPS = [0.5, 0.8] as const;
const NONE: readonly TileProps[] = [];

/** Attachments for the next message. `more`: other actions of the screen. */
export function ChatActions({ view, more = NONE }: { view: ChatView; more?: readonly TileProps[] }) {
  const { session } = view;
  const visible = useStore(view.store, ({ overlay }) => overlay?.kind === 'actions');
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  // Only the loaded engine tells what it can take.
  const disabled = useChat(view, ({ phase }) => phase === 'loading');
  const close = () => view.close('actions');
  // A spoken message may have begun the turn.
  useEffect(() => {
    if (busy) view.close('actions');
  }, [busy, view]);
  const pick = async (choice: Parameters<typeof session.attach>[0]) => {
    if (await session.attach(choice)) close();
  };
  const tiles: TileProps[] = [
    { icon: 'ph:image', label: 'Image', disabled, onPress: () => pick((from) => from.selectChatImageFromLibrary()) },
    { icon: 'ph:camera', label: 'Camera', disabled, onPress: () => pick((from) => from.selectChatImageFromCamera()) },
    { icon: 'ph:file-text', label: 'File', disabled, onPress: () => pick((from) => from.selectFileFromLibrary()) },
    { icon: 'ph:books', label: 'Reference', onPress: () => view.show({ kind: 'documents' }) },
    ...more,
  ];
  return (
    <BottomSheet title={t('Chat Actions')} visible={visible} snapPoints={STOPS} onClose={close}>
      <TileGrid tiles={tiles.map((tile) => ({ ...tile, label: t(tile.label), disabled: busy || tile.disabled }))} />
    </BottomSheet>
  );
}
