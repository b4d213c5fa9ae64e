import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, space, tileColours } from '../../components/theme/theme.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import type { Persona } from '../../models/User.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { isSamePersona, selectPersona } from '../../services/engines/personas.ts';
import { truncate } from '../../services/utils/text.ts';
import { ChoiceCard } from './ChoiceCard.tsx';
import { PersonaEditor } from './PersonaEditor.tsx';
import { SwitchButton } from './SwitchButton.tsx';

const PersonaPicture = ({ name, profileImg }: Persona) =>
  profileImg ? (
    <Portrait name={name} source={`${DOCUMENTS}/${profileImg}`} size={44} />
  ) : (
    <AppIcon icon="ph:users-fill" colour={tileColours.green} size={44} />
  );

export function PersonasSection({ settings }: { settings: EngineSettings }) {
  const { t } = useTranslation();
  const current = useStore(settings.state, (state) => state.current.persona);
  const first = useStore(settings.state, (state) => state.defaultPersona);
  const own = useStore(settings.state, (state) => state.personas);
  const [sheet, setSheet] = useState(false);
  const [editing, setEditing] = useState<number | null>(null);
  const close = () => setSheet(false);

  return (
    <Section title={t('My Personas')}>
      <Card
        adds
        lead="ph:plus"
        title={t('Add Persona')}
        detail={t('Add/edit a new persona to use when chatting')}
        onPress={() => setEditing(-1)}
      />
      <Card
        chosen
        lead={<PersonaPicture {...(current ?? first)} />}
        title={current?.name || first.name}
        detail={truncate(current?.desc || first.desc, 200)}
        end={<SwitchButton what={t('My Personas')} onPress={() => setSheet(true)} />}
        onPress={() => setSheet(true)}
      />
      <BottomSheet title={t('Select Persona')} visible={sheet} onClose={close}>
        <View style={styles.list}>
          {[first, ...own].map((persona, index) => (
            <ChoiceCard
              key={index}
              picture={<PersonaPicture {...persona} />}
              title={persona.name || `${t('My Persona')} #${index + 1}`}
              lines={[persona.desc ? truncate(persona.desc, 100) : t('My custom persona')]}
              chosen={isSamePersona(current, persona)}
              onPress={() => {
                selectPersona(settings, persona);
                close();
              }}
              end={
                index > 0 ? (
                  <IconButton
                    icon="ph:pencil-simple"
                    label={`${t('Edit')}: ${persona.name || t('My Persona')}`}
                    size={20}
                    color={colour.secondaryText}
                    onPress={() => setEditing(index - 1)}
                  />
                ) : null
              }
            />
          ))}
        </View>
      </BottomSheet>
      <PersonaEditor settings={settings} index={editing} onClose={() => setEditing(null)} />
    </Section>
  );
}

const styles = StyleSheet.create({ list: { gap: space.m } });
