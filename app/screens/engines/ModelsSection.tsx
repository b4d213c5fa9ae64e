import { useState } from 'react';
import { useStore } from 'zustand';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import type { EndpointKind, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { selectVeyraCloud } from '../../services/engines/endpoints.ts';
import { pickLocalModel } from '../../services/engines/modelActions.ts';
import { VeyraCloudBottomSheet } from '../cloud/VeyraCloudBottomSheet.tsx';
import { EndpointEditor } from './EndpointEditor.tsx';
import { EngineChooser } from './EngineChooser.tsx';
import { ModelSheet } from './ModelSheet.tsx';
import { engineTexts } from './modelTexts.ts';
import { Seal } from './Seal.tsx';
import { SwitchButton } from './SwitchButton.tsx';

/** The window has faded out before the picker comes. */
const PICKER_DELAY_MS = 500;
const ENDPOINT_KINDS: EndpointKind[] = ['openai', 'claude', 'cohere'];

type Open = { editor: EndpointKind; index: number } | 'chooser' | 'cloud' | null;

export function ModelsSection({ settings }: { settings: EngineSettings }) {
  const { t } = useTranslation();
  const current = useStore(settings.state, (state) => state.current);
  const [open, setOpen] = useState<Open>(null);
  const [sheet, setSheet] = useState(false);
  const close = () => setOpen(null);
  const { title, lines } = engineTexts(current, t);
  const indexIn = (kind: EndpointKind) => (typeof open === 'object' && open?.editor === kind ? open.index : null);

  return (
    <Section title={t('My Models')} tags={['GGUF', 'PTE', 'Cloud']}>
      <Card
        adds
        lead="ph:plus"
        title={t('Add Custom Model')}
        detail={t('Can be a local file or a cloud model')}
        onPress={() => setOpen('chooser')}
      />
      <Card
        chosen
        lead={<Seal engine={current.type} path={current.modelPath} />}
        title={title}
        detail={lines.join('\n')}
        end={<SwitchButton what={t('My Models')} onPress={() => setSheet(true)} />}
        onPress={() => setSheet(true)}
      />
      <EngineChooser
        visible={open === 'chooser'}
        onClose={close}
        onPickFile={(internal) => {
          close();
          setTimeout(() => pickLocalModel(settings, internal), PICKER_DELAY_MS);
        }}
        onAddEndpoint={(editor) => setOpen({ editor, index: -1 })}
        onPickCloudModel={() => setOpen('cloud')}
      />
      {open === 'cloud' ? (
        <VeyraCloudBottomSheet
          selectedModelId={current.modelPath}
          onSelectModel={(model) => {
            close();
            selectVeyraCloud(settings, model);
          }}
          onClose={close}
        />
      ) : null}
      <ModelSheet
        settings={settings}
        visible={sheet}
        onClose={() => setSheet(false)}
        onEdit={(editor, index) => setOpen({ editor, index })}
      />
      {ENDPOINT_KINDS.map((kind) => (
        <EndpointEditor key={kind} settings={settings} kind={kind} index={indexIn(kind)} onClose={close} />
      ))}
    </Section>
  );
}
