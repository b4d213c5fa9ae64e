import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Press } from '../../../design/Press.tsx';
import { radius, space } from '../../../design/theme.ts';
import { DelayedRender } from '../../components/layout/DelayedRender.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { Persona } from '../../models/User.ts';
import type { CharFolder } from '../../services/characters/list/characterOrder.ts';
import { CharacterCard } from './CharacterCard.tsx';

interface Props {
  folder: CharFolder;
  user: Persona;
  /** Shows only names on the cards. */
  small: boolean;
  onSelect: (character: Character) => void;
  onRename: () => void;
  onDissolve: () => void;
  onClose: () => void;
}

/** The characters in a folder. */
export function FolderDialog({ folder, user, small, onSelect, onRename, onDissolve, onClose }: Props) {
  return (
    <Panel
      title={folder.path || t('New Folder')}
      onClose={onClose}
      actions={
        <>
          <Button share icon="ph:pencil-simple" onPress={onRename}>
            {t('Rename')}
          </Button>
          <Button share kind="danger" onPress={onDissolve}>
            {t('Dissolve')}
          </Button>
        </>
      }
    >
      <DelayedRender>
        <View style={styles.cards}>
          {folder.characters.map((character) => (
            <Press
              key={character.id}
              aria-label={character.charCard.data.name}
              onPress={() => onSelect(character)}
              style={small ? styles.small : styles.card}
            >
              <CharacterCard character={character} user={user} small={small} style={styles.fill} />
            </Press>
          ))}
        </View>
      </DelayedRender>
    </Panel>
  );
}

const card = { flexGrow: 0, aspectRatio: 1 / 1.4, borderRadius: radius.l } as const;

const styles = StyleSheet.create({
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  card: { ...card, width: `calc(50% - ${space.m / 2}px)` as '50%' },
  small: { ...card, width: `calc(25% - ${(space.m * 3) / 4}px)` as '25%' },
  fill: { flex: 1 },
});
