/*
 * Draws one agent as a card with its name, description, switch, counts and a row of actions. The
 * card holds no state and changes nothing itself: each press calls a callback of the parent, and
 * the new look arrives with the next agent prop. The small helpers below only give the counts and
 * the actions a common form.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, elevation, radius, roomForText, space, textRow } from '../../../design/theme.ts';
import { Switch } from '../../components/controls/Switch.tsx';
import { t } from '../../i18n/translation.ts';
import type { AgentData } from '../../services/agents/AgentData.ts';
import { agentTexts } from '../../services/agents/templates/agentTexts.ts';

/**
 * None of the callbacks takes an argument, so the parent has to bind the agent when it creates
 * them. This holds for onToggle too: it passes no new value on, and the parent must derive the
 * next state from the agent it knows.
 */
interface Props {
  agent: AgentData;
  onToggle: () => void;
  onEdit: () => void;
  onTest: () => void;
  onShare: () => void;
  onDuplicate: () => void;
  onDelete: () => void;
}

/** An agent in the list, with its actions. */
export function AgentTile({ agent, onToggle, onEdit, onTest, onShare, onDuplicate, onDelete }: Props) {
  const { enabled, triggers, toolsData } = agent;
  // Name and description come from agentTexts and not directly from the agent. The test panel
  // takes its title from there as well, so both show the same name, and reading agent.name here
  // could make them differ.
  const { name, description } = agentTexts(agent);
  // Only the length is read, so the same helper serves triggers and tools. One tool gives the
  // singular text with count 1, while none or two give the plural text with 0 or 2. The number is
  // passed to t separately, so that a translation can put it where its language needs it.
  const countOf = ({ length: count }: readonly unknown[], one: string, many: string) =>
    t(count === 1 ? one : many, { count });
  return (
    <View role="group" aria-label={name} style={styles.tile}>
      <View style={styles.head}>
        <View style={[styles.robot, !enabled && styles.off]}>
          <Icon name="ph:robot" size={26} color={colour.primary} />
        </View>
        <View style={styles.words}>
          <View style={styles.title}>
            <Text as="label" style={styles.name}>
              {name}
            </Text>
            <Switch label={name} value={enabled} onValueChange={onToggle} />
          </View>
          <Text as="note">{description}</Text>
          <View style={styles.counts}>
            <Count icon="ph:lightning">{countOf(triggers, '{{count}} trigger', '{{count}} triggers')}</Count>
            <Count icon="ph:wrench">{countOf(toolsData, '{{count}} tool', '{{count}} tools')}</Count>
          </View>
        </View>
      </View>
      <View style={styles.actions}>
        <Action icon="ph:pencil-simple" label={t('Edit')} onPress={onEdit} />
        <Action icon="ph:play" label={t('Test')} onPress={onTest} />
        <Action icon="ph:share-network" label={t('Share')} onPress={onShare} />
        <Action icon="ph:copy" label={t('Duplicate')} onPress={onDuplicate} />
        <Action icon="ph:trash" label={t('Delete')} foreground={colour.error} onPress={onDelete} />
      </View>
    </View>
  );
}

/**
 * Takes its content as a string and not as nodes, because the caller passes a finished, translated
 * sentence that already contains the number.
 */
const Count = ({ icon, children }: { icon: IconName; children: string }) => (
  <View style={styles.count}>
    <Icon name={icon} size={14} color={colour.muted} />
    <Text as="small">{children}</Text>
  </View>
);

interface ActionProps {
  icon: IconName;
  label: string;
  foreground?: string;
  onPress: () => void;
}

/**
 * One colour paints both the icon and the label, so an action that needs a warning look, like
 * Delete, overrides a single prop. The label is held to one line, so a long translation is cut off
 * instead of making its button taller than its neighbours.
 */
const Action = ({ icon, label, foreground = colour.secondaryText, onPress }: ActionProps) => (
  <Press onPress={onPress} style={styles.action}>
    <Icon name={icon} size={20} color={foreground} />
    <Text as="small" boxed numberOfLines={1} style={{ color: foreground }}>
      {label}
    </Text>
  </Press>
);

/**
 * The off style follows robot in the style array, so its background replaces the tint for a
 * disabled agent. It touches only the picture: name, description and actions keep their full
 * contrast, since a disabled agent can still be edited or tested.
 */
const styles = StyleSheet.create({
  tile: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  head: { flexDirection: 'row', gap: space.m, padding: edge.card, paddingBottom: space.s },
  robot: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.m,
    backgroundColor: colour.tint,
  },
  off: { backgroundColor: colour.raised, filter: 'grayscale(1)', opacity: 0.6 },
  words: { flex: 1, gap: 2 },
  title: { ...textRow, columnGap: space.m, minHeight: 26 },
  name: roomForText(),
  counts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.l, marginTop: space.xs },
  count: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', paddingHorizontal: space.s, paddingBottom: space.xs },
  // Where the words of a language are too long for one row, there are two.
  action: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 2, minHeight: 52 },
});
