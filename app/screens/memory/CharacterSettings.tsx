/*
 * Offers two switches for one character, each backed by a list of exceptions in the shared
 * settings. The lists hold the ids that are switched off, so a character in neither has both on.
 */
import { useStore } from 'zustand';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { MemorySettings } from '../../services/memory/browser/MemorySettings.ts';

/** The long-term memory settings of one character. */
export function CharacterSettings({ settings, characterId }: { settings: MemorySettings; characterId: string }) {
  const { disabled, disabledAutoCollect } = useStore(settings.state, ({ values }) => values);
  // With disabled = ['a'], character 'a' gives false and 'b' gives true. The second switch shows
  // only when this is true; hiding it doesn't change its list.
  const remembers = !disabled.includes(characterId);
  return (
    <Section title={t('Per Character Settings')}>
      <Group>
        <SwitchRow
          label={t('Enable LTM for this character')}
          value={remembers}
          onValueChange={(isOn) => void settings.toggleLTMEnabled(characterId, isOn)}
        />
        {remembers ? (
          <SwitchRow
            label={t('Auto-collect memories for this character')}
            value={!disabledAutoCollect.includes(characterId)}
            onValueChange={(isOn) => void settings.toggleAutoCollectMemoriesEnabled(characterId, isOn)}
          />
        ) : null}
      </Group>
    </Section>
  );
}
