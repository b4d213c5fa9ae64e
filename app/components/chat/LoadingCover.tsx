import type { StoreApi } from 'zustand/vanilla';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { ComposerCover } from '../controls/Composer.tsx';
import { useLoading } from './useLoading.ts';

interface Props {
  store: StoreApi<ChatState>;
  /** The engine didn't start: leads to where that can be changed. */
  onMend: () => void;
  /** What that is, where the cause is known. */
  remedy?: string;
}

/** Over the message field, until the model listens. */
export function LoadingCover({ store, onMend, remedy }: Props) {
  const { share, words, detail, hasFailed } = useLoading(store);
  return hasFailed ? (
    <ComposerCover icon="ph:warning-circle" onPress={onMend}>
      {remedy ?? words}
    </ComposerCover>
  ) : (
    <ComposerCover share={share} detail={detail}>
      {words}
    </ComposerCover>
  );
}
