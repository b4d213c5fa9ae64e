import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import { t } from '../../i18n/translation.ts';
import type { CharFolder } from '../../services/characters/list/characterOrder.ts';

interface Props {
  places: readonly CharFolder[];
  onChoose: (place: CharFolder) => void;
  onClose: () => void;
}

/** Puts a character into a folder, for users who can't drag. */
export function FolderChoice({ places, onChoose, onClose }: Props) {
  const isFolder = ({ characters }: CharFolder) => characters.length > 1;
  const sorted = [...places.filter(isFolder), ...places.filter((place) => !isFolder(place))];
  return (
    <Panel title={t('Put into folder')} onClose={onClose}>
      <View style={styles.rows}>
        <Hint>{t('Choose a folder, or a character to make a new one with.')}</Hint>
        {sorted.map((place) => {
          const [first] = place.characters;
          const name = isFolder(place) ? place.path : (first?.charCard.data.name ?? '');
          return (
            <Press key={`${place.path}/${first?.id}`} onPress={() => onChoose(place)} style={styles.row}>
              {isFolder(place) ? (
                <Icon name="ph:folder" size={36} color={colour.primary} />
              ) : (
                <Portrait source={first?.imageName} name="" size={36} />
              )}
              <Text as="label" style={styles.name}>
                {name}
              </Text>
            </Press>
          );
        })}
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({
  rows: { gap: space.s },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    padding: space.s,
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
  name: { flex: 1 },
});
