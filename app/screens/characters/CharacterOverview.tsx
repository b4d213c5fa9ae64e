/*
 * Shows the statistics, actions, profile and greetings of one character. Almost everything comes
 * in through props and each action is reported to the parent, so the favourite star and the
 * numbers change only when new props arrive. The character type decides which actions and hints
 * appear, and the enabled apps decide whether a box shows a number or leads to the app. Only the
 * marked greeting is kept here, inside Greetings.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius, space } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { Persona } from '../../models/User.ts';
import { insertNames } from '../../services/characters/list/insertNames.ts';
import type { CharacterStatistics } from '../../services/characters/list/readStatistics.ts';
import { InfoCard } from './InfoCard.tsx';
import { Pill } from './Pill.tsx';
import { SectionHeader } from './SectionHeader.tsx';
import { StatBox } from './StatBox.tsx';

interface Props {
  character: Character;
  /**
   * Holds the counts for the boxes and also the list of enabled apps, which decides whether a
   * count is shown at all.
   */
  statistics: CharacterStatistics;
  user: Persona;
  /**
   * The star only displays this value. A press calls onToggleFavourite, and the parent has to pass
   * the new value back.
   */
  favourite: boolean;
  onEditCharacter: (character: Character) => void;
  onDuplicateCharacter: (character: Character) => void;
  onDeleteCharacter: (character: Character) => void;
  onToggleFavourite: (character: Character) => void;
  /** Missing if the layout has no folders. */
  onPutIntoFolder?: (character: Character) => void;
  /** Undefined means a random greeting. */
  onSetCharacterGreeting: (greeting?: string) => void;
  /**
   * Called from the box of an app that is not enabled, with the name of that app.
   */
  onNavigateToBrowseApps: (screen: MiniAppName) => void;
  /**
   * Called from the Memories box, and only while that app is enabled.
   */
  onPressMemories: (character: Character) => void;
}

/** Details and actions of a character. */
export function CharacterOverview(props: Props) {
  const { character, statistics, user, favourite, onNavigateToBrowseApps, onPressMemories, onPutIntoFolder } = props;
  const { messages, chats, memories, agents, documents, enabledApps } = statistics;
  const { description, personality, scenario } = character.charCard.data;
  // Characters of any other type count as presets: they get no Delete button, the copy action is
  // called Duplicate, and a note explains why.
  const isOwn = character.type === 'user';

  // Builds the box of an app that can be switched off. With 12 memories and the app enabled, the
  // box shows 12 under "Memories". With the app off it shows "Memories not enabled" and no number,
  // even if memories exist, and a press leads to the app. Of the enabled boxes only the one for
  // memories reacts to a press.
  const appBox = (screen: MiniAppName, iconName: IconName, label: string, off: string, value: number) =>
    enabledApps.includes(screen) ? (
      <StatBox
        iconName={iconName}
        label={label}
        value={value}
        onPress={screen === 'LongTermMemoryScreen' ? () => onPressMemories(character) : undefined}
      />
    ) : (
      <StatBox iconName={iconName} label={off} onPress={() => onNavigateToBrowseApps(screen)} />
    );
  // The singular is used for exactly 1, so no chats reads "0 chats". Names are inserted into the
  // profile texts at render, which leaves the placeholders in the character itself untouched. An
  // empty scenario is replaced by a remark.
  return (
    <View style={styles.column}>
      <View style={styles.boxes}>
        <StatBox
          iconName="ph:chat-circle-dots"
          label="Messages"
          value={messages}
          subValue={t(chats === 1 ? '{{count}} chat' : '{{count}} chats', { count: chats })}
        />
        {appBox('LongTermMemoryScreen', 'ph:brain', 'Memories', 'Memories not enabled', memories)}
        {appBox('AgentsAppScreen', 'ph:users-three', 'Linked Agents', 'Agents not enabled', agents)}
        {appBox('ReferencesAppScreen', 'ph:file-text', 'Documents', 'Documents not enabled', documents)}
      </View>
      <View style={styles.boxes}>
        <Action label="Edit" icon="ph:pencil-simple" onPress={() => props.onEditCharacter(character)} />
        <Action
          label={isOwn ? 'Copy' : 'Duplicate'}
          icon="ph:copy"
          onPress={() => props.onDuplicateCharacter(character)}
        />
        {onPutIntoFolder ? (
          <Action label="Put into folder" icon="ph:folder-plus" onPress={() => onPutIntoFolder(character)} />
        ) : null}
        {isOwn ? (
          <Action label="Delete" icon="ph:trash" danger onPress={() => props.onDeleteCharacter(character)} />
        ) : null}
      </View>
      {isOwn ? null : (
        <LocalisedText as="note" style={onPicture}>
          You cannot edit or delete preset characters. Instead you can duplicate them to create a custom version. Then,
          if you wish, you can hide the preset characters in the Settings page.
        </LocalisedText>
      )}
      <View style={styles.section}>
        <SectionHeader title="Character Profile">
          <IconButton
            icon={favourite ? 'ph:star-fill' : 'ph:star'}
            label={t('Favourite')}
            aria-pressed={favourite}
            color={favourite ? colour.warning : colour.text}
            onPress={() => props.onToggleFavourite(character)}
            style={styles.star}
          />
        </SectionHeader>
        <InfoCard title="Physical Description" content={insertNames(description, character, user)} />
        <InfoCard title="Personality" content={insertNames(personality, character, user)} />
        <View style={styles.scenario}>
          <LocalisedText as="small">CURRENT SCENARIO</LocalisedText>
          {scenario ? (
            <Text>{insertNames(scenario, character, user)}</Text>
          ) : (
            <LocalisedText style={styles.none}>No scenario set.</LocalisedText>
          )}
        </View>
      </View>
      <Greetings character={character} user={user} onChoose={props.onSetCharacterGreeting} />
    </View>
  );
}

interface GreetingsProps {
  character: Character;
  user: Persona;
  /**
   * Gets the greeting as stored, with its placeholders, or undefined for a random one.
   */
  onChoose: (greeting?: string) => void;
}

/** Selects the greeting for the next chat. */
function Greetings({ character, user, onChoose }: GreetingsProps) {
  // Undefined stands for the random greeting, so that pill is marked at the start. The parent is
  // not told about this first choice, as onChoose runs only after a press, so it must start from a
  // random greeting too.
  const [chosen, setChosen] = useState<string>();
  // Sets the mark and tells the parent in one step, so that the marked pill and the greeting for
  // the next chat agree.
  const choose = (greeting?: string) => {
    setChosen(greeting);
    onChoose(greeting);
  };
  // Pills are compared by the stored text, not by the text with names inserted. An empty greeting
  // is a choice of its own: it reads "No greeting" and passes on an empty string, which differs
  // from the undefined of the random pill. A character without alternate greetings gets only the
  // random pill.
  return (
    <View style={styles.section} role="radiogroup" aria-label={t('Select Greeting')}>
      <SectionHeader title="Select Greeting" iconName="ph:chat-circle-dots" />
      <Pill text={t('🎲 Random Greeting')} isSelected={chosen === undefined} onPress={() => choose()} />
      {(character.charCard.data.alternate_greetings ?? []).map((greeting, index) => (
        <Pill
          key={index}
          text={insertNames(greeting, character, user) || t('No greeting')}
          isSelected={greeting === chosen}
          onPress={() => choose(greeting)}
        />
      ))}
    </View>
  );
}

interface ActionProps {
  icon: IconName;
  /**
   * Colours the icon and the label as a warning. It adds no confirmation, so that is up to
   * onPress.
   */
  danger?: boolean;
  /**
   * English text, which LocalisedText translates.
   */
  label: string;
  onPress: () => void;
}

const Action = ({ icon, danger, label, onPress }: ActionProps) => (
  <Press onPress={onPress} style={styles.action}>
    <Icon name={icon} size={20} color={danger ? colour.danger : colour.primary} />
    <LocalisedText as="strong" style={[styles.label, danger && styles.danger]}>
      {label}
    </LocalisedText>
  </Press>
);

/**
 * Action buttons start from a width of 80 and grow to fill their line. Four of them need 320 plus
 * three gaps, and on a narrower screen the rest wrap to a new line and share that one. The
 * negative margin moves the star towards the right edge.
 */
const styles = StyleSheet.create({
  column: { gap: space.m },
  boxes: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  action: {
    flexGrow: 1,
    flexBasis: 80,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    minHeight: 62,
    padding: space.s,
    borderRadius: radius.l,
    backgroundColor: colour.glass,
  },
  label: { textAlign: 'center' },
  danger: { color: colour.danger },
  section: { gap: space.s, marginTop: space.s },
  star: { marginRight: -10 },
  scenario: { gap: 4, marginTop: space.s, padding: space.l, borderRadius: radius.l, backgroundColor: colour.glass },
  none: { fontStyle: 'italic', color: colour.secondaryText },
});
