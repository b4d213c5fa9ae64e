/*
 * Shows the processing sheet alone, with a fixed status text.
 */
import { UninterruptibleProcessingBottomSheet } from '../../../app/components/UninterruptibleProcessingBottomSheet.tsx';

export const LongOperation = () => <UninterruptibleProcessingBottomSheet status="Copying chats 3/12..." />;
