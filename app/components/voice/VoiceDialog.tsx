import { t } from '../../i18n/translation.ts';
import type { TTSVoice } from '../../models/TTSVoices.ts';
import { Panel } from '../overlays/Panel.tsx';
import { SelectVitsVoices } from './SelectVitsVoices.tsx';

interface Props {
  onSelectVoice: (voice: TTSVoice) => void;
  onClose: () => void;
}

/** Selects a voice, and closes. */
export function VoiceDialog({ onSelectVoice, onClose }: Props) {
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
