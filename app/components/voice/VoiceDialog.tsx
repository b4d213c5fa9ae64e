import type { TTSVoice } from '../../models/TTSVoices.ts';
import { Panel } from '../overlays/Panel.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { SelectVitsVoices } from './SelectVitsVoices.tsx';

interface Props {
  onSelectVoice: (voice: TTSVoice) => void;
  onClose: () => void;
}

/** Closes with a choice. */
export function VoiceDialog({ onSelectVoice, onClose }: Props) {
  const { t } = useTranslation();
  const select = (voice: TTSVoice) => {
    onClose();
    onSelectVoice(voice);
  };
  return (
    <Panel title={t('Select Voice')} scrolls={false} onClose={onClose}>
      <SelectVitsVoices onSelectVoice={select} />
    </Panel>
  );
}
