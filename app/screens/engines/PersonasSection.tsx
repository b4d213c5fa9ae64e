/*
 * Shows the persona in use and lets the user choose, add or edit one. The sheet lists the default
 * persona first and the user's own after it, so its positions are one higher than those in
 * `personas`. Choosing goes through `selectPersona`, while adding and editing only set `editing`,
 * which opens the PersonaEditor below.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { tileColours } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { DOCUMENTS } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { Persona } from '../../models/User.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { isSamePersona, selectPersona } from '../../services/engines/personas.ts';
import { truncate } from '../../services/utils/text.ts';
import { ChoiceCard } from './ChoiceCard.tsx';
import { ChoiceSection, ChoiceSheet } from './ChoiceSection.tsx';
import { EditButton } from './EditButton.tsx';
import { PersonaEditor } from './PersonaEditor.tsx';

/**
 * Expects a picture path relative to DOCUMENTS. A persona without a picture gets the icon at the
 * same size, so the cards line up.
 */
const PersonaPicture = ({ name, profileImg }: Persona) =>
  profileImg ? (
    <Portrait name={name} source={`${DOCUMENTS}/${profileImg}`} size={44} />
  ) : (
    <AppIcon icon="ph:users-fill" colour={tileColours.green} size={44} />
  );

export function PersonasSection({ settings }: { settings: EngineSettings }) {
  // May be unset, and then the card shows the default persona. Name and description fall back one
  // by one: a persona with a name but no description appears with its own name and the default's
  // description.
  const current = useStore(settings.state, (state) => state.current.persona);
  // Can be chosen but not edited: the card at position 0 has no edit button.
  const first = useStore(settings.state, (state) => state.defaultPersona);
  // Each selector picks one value, so changes elsewhere in the engine state don't render this
  // section again.
  const own = useStore(settings.state, (state) => state.personas);
  // An index into `personas`, not into the sheet: -1 adds one and null closes the editor. The card
  // at position 3 is `own[2]`, so its button sets 2.
  const [editing, setEditing] = useState<number | null>(null);

  return (
    <ChoiceSection
      title={t('My Personas')}
      add={{
        title: t('Add Persona'),
        detail: t('Add/edit a new persona to use when chatting'),
        onPress: () => setEditing(-1),
      }}
      inUse={{
        picture: <PersonaPicture {...(current ?? first)} />,
        title: current?.name || first.name,
        detail: truncate(current?.desc || first.desc, 200),
      }}
      sheet={(sheet) => (
        <ChoiceSheet title={t('Select Persona')} {...sheet}>
          {[first, ...own].map((persona, index) => (
            <ChoiceCard
              key={index}
              picture={<PersonaPicture {...persona} />}
              title={persona.name || `${t('My Persona')} #${index + 1}`}
              lines={[persona.desc ? truncate(persona.desc, 100) : t('My custom persona')]}
              chosen={isSamePersona(current, persona)}
              onPress={() => {
                // The persona itself is passed, not its position, so the shifted numbering of the
                // sheet doesn't matter here.
                selectPersona(settings, persona);
                sheet.onClose();
              }}
              end={
                index > 0 ? (
                  <EditButton what={persona.name || t('My Persona')} onPress={() => setEditing(index - 1)} />
                ) : null
              }
            />
          ))}
        </ChoiceSheet>
      )}
    >
      <PersonaEditor settings={settings} index={editing} onClose={() => setEditing(null)} />
    </ChoiceSection>
  );
}
