import type { ChatView } from '../ChatView.ts';

export interface DialogProps {
  view: ChatView;
  /** False while it fades out. */
  visible: boolean;
  onClose: () => void;
}
