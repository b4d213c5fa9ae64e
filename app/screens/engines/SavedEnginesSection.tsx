/*
 * Lists the saved engines, each a snapshot of inference settings that a press on its card applies
 * again. Saving the current settings and editing a snapshot both go through `editing` and the
 * SavedEngineEditor at the end. Which card is marked as in use isn't stored but found by comparing
 * each engine with the current settings.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { colour, tileColours } from '../../../design/theme.ts';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { modelAndServer, savedEngineName } from '../../services/engines/engineNames.ts';
import { areObjectsEqual } from '../../services/utils/values.ts';
import { EditButton } from './EditButton.tsx';
import { SavedEngineEditor } from './SavedEngineEditor.tsx';

/**
 * Turns comma-separated ids into names for display. With 'a,x,b' where no character has the id
 * 'x', the result holds the names of 'a' and 'b' only. If no name is left, or `ids` is null, it is
 * 'None'.
 */
function namesOf(ids: string | null, characters: Character[]): string {
  // The empty array is deliberate: `flatMap` flattens it away, so an unknown id leaves no gap or
  // stray comma.
  const nameOf = (id: string) => characters.find((character) => character.id === id)?.charCard.data.name ?? [];
  return (ids ?? '').split(',').flatMap(nameOf).join(', ') || t('None');
}

export function SavedEnginesSection({ settings }: { settings: EngineSettings }) {
  // Takes the whole state without a selector, so any change to the engine state renders the list
  // again.
  const { current, savedEngines, characters } = useStore(settings.state);
  // The position in `savedEngines`, -1 to save the current settings as a new engine, or null while
  // the editor is closed.
  const [editing, setEditing] = useState<number | null>(null);

  return (
    <Section title={t('Saved Engines')}>
      <Card
        adds
        lead="ph:plus"
        title={t('Save Current as Custom Engine')}
        detail={t('Save the current model + vision + prompt settings as a preset for later use')}
        onPress={() => setEditing(-1)}
      />
      {savedEngines.map((engine, index) => {
        // Depends on the settings as they are now, so the mark can go away when the user changes
        // one of them after choosing this engine.
        const inUse = areObjectsEqual(engine, current);
        // Shared by the card and its edit button, so that screen readers name the same engine for
        // both. The position is passed along for the naming.
        const title = savedEngineName(engine, index);
        return (
          <Card
            key={index}
            chosen={inUse}
            lead={<AppIcon icon="ph:engine-fill" colour={inUse ? colour.primary : tileColours.grey} size={44} />}
            title={title}
            detail={[
              modelAndServer(engine),
              // A persona chosen later isn't the one that these characters know.
              `${t('Persona')}: ${(engine.persona ?? DEFAULT_PERSONA).name}`,
              `${t('Attached Character(s):')} ${namesOf(engine.attachedCharId, characters)}`,
            ].join('\n')}
            onPress={() => settings.updateInferenceSettings(engine)}
            end={<EditButton what={title} onPress={() => setEditing(index)} />}
          />
        );
      })}
      <SavedEngineEditor settings={settings} index={editing} onClose={() => setEditing(null)} />
    </Section>
  );
}
