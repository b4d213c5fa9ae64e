/*
 * Lists the actions that clear data or bring the welcome screen back. The work is done by
 * `DataActions`, whose state feeds the rows: counts and sizes before clearing, a success message
 * afterwards. The sizes aren't requested here; the settings screen starts their calculation on the
 * same object.
 */
import { useStore } from 'zustand';
import { ActionRow } from '../../components/controls/ActionRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { DataActions } from '../../services/settings/DataActions.ts';

export function DangerSection({ dataActions }: { dataActions: DataActions }) {
  // No selector, so any change of this state renders the section, including those of a running
  // import or log export.
  const { cleared, messageCount, historySize, cacheSize } = useStore(dataActions.state);
  // Stands in for a size that is null or undefined. With 12 messages and no size yet, the history
  // row reads "Clear History (12 msgs; Loading...)". Once `cleared.history` is set, the count and
  // the size disappear from the label.
  const loading = t('Loading...');
  return (
    <Section title={t('Danger Zone')}>
      <Group>
        <ActionRow
          danger
          done={cleared.history}
          lead="ph:chats-circle"
          label={
            cleared.history
              ? t('History deleted successfully!')
              : `${t('Clear History')} (${t('{{count}} msgs', { count: messageCount })}; ${historySize ?? loading})`
          }
          text={t('Clears all your chat histories.')}
          onPress={() => void dataActions.handleClearHistory()}
        />
        <ActionRow
          danger
          done={cleared.cache}
          lead="ph:broom"
          label={cleared.cache ? t('Cache deleted successfully!') : `${t('Clear Cache')} (${cacheSize ?? loading})`}
          text={t(
            'Clears all caches used in Veyra. This is useful if any characters get stuck or otherwise takes an unreasonable time to load. This does not clear your chat history!',
          )}
          onPress={() => void dataActions.handleClearCache()}
        />
        <ActionRow
          danger
          lead="ph:arrow-counter-clockwise"
          label={t('Show Welcome Screen Again')}
          text={t(
            'Resets the preset settings you chose when you first installed Veyra. This will show the welcome screen again, allowing you to choose how to use Veyra again.',
          )}
          onPress={() => void dataActions.showWelcomeScreenAgain()}
        />
      </Group>
    </Section>
  );
}
