/*
 * Asks which kind of animated background to use and passes the user on to the matching picker.
 * Rive goes to the editor's pictures to select a file, while Live2D raises the flag of another
 * dialog. In both cases this panel closes itself by clearing its own flag in the same state.
 */
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { space } from '../../../../design/theme.ts';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { Poster } from '../../../components/pictures/Poster.tsx';
import { t } from '../../../i18n/translation.ts';
import { FIGURES } from './figures.ts';
import { useEditor } from './useEditor.ts';

export function AnimatedBackgroundTypeDialog() {
  const { core, pictures } = useEditor();
  const close = () => core.state.setState({ showAnimatedBackgroundTypeDialog: false });
  // The title also serves as the key of the tile, so titles must differ.
  const tiles = [
    {
      title: 'Rive',
      subtitle: '2D animated backgrounds',
      picture: FIGURES.rive,
      // The selection is asynchronous and its promise is dropped, so the panel closes without
      // waiting for the user's choice.
      open: () => void pictures.selectCharacterChatAnimatedBgImage(),
    },
    {
      title: 'Live2D',
      subtitle: 'Live2D models',
      picture: FIGURES.live2d,
      open: () => core.state.setState({ showLive2DDialog: true }),
    },
  ];
  return (
    <Panel title={t('Choose an animated background type')} onClose={close}>
      <View style={styles.tiles}>
        {tiles.map(({ title, subtitle, picture, open }) => (
          <Press
            key={title}
            onPress={() => {
              // The choice is started before this panel's flag is cleared. For Live2D the next
              // dialog is thus already requested when this one goes away.
              open();
              close();
            }}
            style={styles.tile}
          >
            <Poster source={picture} style={styles.poster}>
              <Text as="label">{t(title)}</Text>
              <Text as="note">{t(subtitle)}</Text>
            </Poster>
          </Press>
        ))}
      </View>
    </Panel>
  );
}

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  tile: { flexGrow: 1, flexBasis: 140 },
  poster: { minHeight: 220 },
});
