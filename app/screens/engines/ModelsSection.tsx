/*
 * Shows the model in use and lets the user switch, add or edit models. The card's texts come from
 * the zustand state, while one local value, `open`, decides which follow-up dialog is visible. The
 * list sheet and the chooser both write to it, so control goes from list to chooser to an endpoint
 * editor, the cloud sheet or the file picker.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { t } from '../../i18n/translation.ts';
import type { EndpointKind, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { selectVeyraCloud } from '../../services/engines/endpoints.ts';
import { pickLocalModel } from '../../services/engines/modelActions.ts';
import { VeyraCloudBottomSheet } from '../cloud/VeyraCloudBottomSheet.tsx';
import { ChatModelSheet } from './ChatModelSheet.tsx';
import { ChoiceSection } from './ChoiceSection.tsx';
import { EndpointEditor } from './EndpointEditor.tsx';
import { EngineChooser } from './EngineChooser.tsx';
import { EngineIcon } from './EngineIcon.tsx';
import { engineTexts } from './modelTexts.ts';

/** Lets the dialog fade out before the file picker opens. */
const PICKER_DELAY_MS = 500;
/**
 * One editor is mounted for each kind, and `indexIn` keeps those that aren't wanted closed.
 */
const ENDPOINT_KINDS: EndpointKind[] = ['openai', 'claude', 'cohere'];

/**
 * A single value instead of several flags, so two of these dialogs can't be open together. In the
 * object form, `index` is the endpoint's place among those of its kind, or -1 to add one.
 */
type Open = { editor: EndpointKind; index: number } | 'chooser' | 'cloud' | null;

export function ModelsSection({ settings }: { settings: EngineSettings }) {
  const { current, localModels } = useStore(settings.state);
  const [open, setOpen] = useState<Open>(null);
  const close = () => setOpen(null);
  const { title, lines } = engineTexts(current, localModels);
  // `typeof null` is also 'object', hence the `?.` after the check. With `open` at { editor:
  // 'claude', index: 2 }, this gives 2 for 'claude' and null for 'openai' and 'cohere', which stay
  // closed.
  const indexIn = (kind: EndpointKind) => (typeof open === 'object' && open?.editor === kind ? open.index : null);

  return (
    <ChoiceSection
      title={t('My Models')}
      tags={['GGUF', 'PTE', 'Cloud']}
      add={{
        title: t('Add Custom Model'),
        detail: t('Can be a local file or a cloud model'),
        onPress: () => setOpen('chooser'),
      }}
      inUse={{
        picture: <EngineIcon engine={current.type} path={current.modelPath} />,
        title,
        detail: lines.join('\n'),
      }}
      sheet={(sheet) => (
        <ChatModelSheet
          {...sheet}
          settings={settings}
          onAdd={() => {
            // The list has its own visibility, apart from `open`, so it must be closed here or it
            // would stay up together with the chooser.
            sheet.onClose();
            setOpen('chooser');
          }}
          onEdit={(editor, index) => setOpen({ editor, index })}
        />
      )}
    >
      <EngineChooser
        visible={open === 'chooser'}
        onClose={close}
        onPickFile={(internal) => {
          // Closing comes before the timer, so that the delay covers the fading.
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
            // Setting `open` to null also unmounts the cloud sheet, because it is rendered only
            // while `open` is 'cloud'.
            close();
            selectVeyraCloud(settings, model);
          }}
          onClose={close}
        />
      ) : null}
      {ENDPOINT_KINDS.map((kind) => (
        <EndpointEditor key={kind} settings={settings} kind={kind} index={indexIn(kind)} onClose={close} />
      ))}
    </ChoiceSection>
  );
}
