/*
 * Shows the message list as a drawer over the home screen. Three layers are drawn in order: Home,
 * a dark cover, and the drawer, which leaves a strip of the first two in view at the right. One
 * list of entries feeds both the row of faces and the messages below it. The trash button of a row
 * stores its entry, and that stored entry is what opens the delete dialog.
 */
import { useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '../../../app/components/Button.tsx';
import { Cover } from '../../../app/components/Cover.tsx';
import { Dialog } from '../../../app/components/Dialog.tsx';
import { Header } from '../../../app/components/Header.tsx';
import { Icon } from '../../../app/components/Icon.tsx';
import { IconButton } from '../../../app/components/IconButton.tsx';
import { ListRow } from '../../../app/components/ListRow.tsx';
import { Portrait } from '../../../app/components/Portrait.tsx';
import { Press } from '../../../app/components/Press.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { SearchField } from '../../../app/components/SearchField.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, elevation, radius, space } from '../../../app/components/theme.ts';
import { Home } from './Home.tsx';

interface Entry {
  /**
   * Path of the picture after the list has been mapped, so it includes the folder.
   */
  picture: string;
  name: string;
  /**
   * Shown as it stands and never parsed; the order of the messages is that of the array.
   */
  when: string;
  text: string;
  unread?: boolean;
  /**
   * Handed to both portraits of the entry, the one among the faces and the one in its row.
   */
  square?: boolean;
}

/**
 * The names serve as keys in both lists, so no two entries may share one. The closing map puts the
 * folder in front: isabella.jpg becomes characters/isabella.jpg. A picture from elsewhere starts
 * with ../ and has the folder taken out again: characters/../scenes/castle.jpg becomes
 * scenes/castle.jpg. The annotation checks the mapped result, so a missing text or name fails to
 * compile.
 */
const entries: Entry[] = [
  {
    picture: 'isabella.jpg',
    name: 'Isabella',
    when: 'January 1, 2027',
    text: 'The rain stopped. Shall we walk?',
    unread: true,
  },
  {
    picture: 'kip.jpg',
    name: 'KIP',
    when: 'January 1, 2027',
    text: 'I watered your plant. You are welcome.',
    unread: true,
  },
  {
    picture: 'james.webp',
    name: 'James Thorne',
    when: 'January 1, 2027',
    text: 'Divide 72 by the rate, and there you are.',
  },
  { picture: 'veyra.png', name: 'Veyra', when: 'December 31, 2026', text: 'Done. I’ll remind you at 18:30.' },
  {
    picture: '../scenes/castle.jpg',
    name: 'The Long Way Round the Glass Forest',
    when: 'December 31, 2026',
    text: 'The lanterns go out, one by one.',
    square: true,
  },
  { picture: 'ruby.jpg', name: 'Ruby Sterling', when: 'December 30, 2026', text: 'That riff?! Play it again, louder!' },
  { picture: 'max.jpg', name: 'Max Jackson', when: 'December 28, 2026', text: 'Two tickets. Saturday. Don’t be late.' },
  { picture: 'ryu.jpg', name: 'Ryu Hayashi', when: 'December 28, 2026', text: 'Breathe. Then draw.' },
  { picture: 'hana.jpg', name: 'Hana Sakura', when: 'December 27, 2026', text: 'The first tulip opened today!' },
].map((entry) => ({ ...entry, picture: `characters/${entry.picture}`.replace('characters/../', '') }));

export function History() {
  const [search, setSearch] = useState('');
  // The entry whose trash button was pressed, or undefined. The dialog's visibility is derived
  // from it, so there is no second flag that could disagree.
  const [doomed, setDoomed] = useState<Entry>();
  // Closes the dialog by forgetting the entry. Both dialog buttons use it, so the list stays the
  // same after Delete too. It also fills the handlers of the header and the rows, where the value
  // is already undefined and setting it again changes nothing.
  const keep = () => setDoomed(undefined);
  // The order of the children is the stacking order: a cover moved behind the drawer would darken
  // the messages as well. The faces come from a plain map, while the messages go through a
  // FlatList, which takes the height that is left and scrolls by itself.
  return (
    <View style={{ flex: 1 }}>
      <Home />
      <Cover opacity={0.4} />
      <View style={styles.drawer}>
        <Screen picture="characters/veyra_bg.jpg" cover={0.9}>
          <Header title="Messages" onBack={keep}>
            <IconButton icon="ph:squares-four" label="Apps" />
            <IconButton icon="ph:gear-six" label="Settings" />
          </Header>
          <ScrollView horizontal style={styles.faces} contentContainerStyle={styles.facesRow}>
            <Press style={styles.face}>
              <View style={styles.all}>
                <Icon name="ph:users-three" color={colour.primary} />
              </View>
              <Text as="small" boxed style={styles.faceName}>
                Select Character
              </Text>
            </Press>
            {entries.map(({ name, picture, square }) => (
              <Press key={name} style={styles.face}>
                <Portrait source={picture} name={name} size={60} square={square} />
                <Text as="small" boxed numberOfLines={1} style={styles.faceName}>
                  {name}
                </Text>
              </Press>
            ))}
          </ScrollView>
          <View style={styles.search}>
            <SearchField value={search} onChangeText={setSearch} placeholder="Search Messages" />
          </View>
          <FlatList
            data={entries}
            keyExtractor={(entry) => entry.name}
            renderItem={({ item }) => (
              <View style={styles.row}>
                <ListRow
                  picture={<Portrait source={item.picture} name={item.name} size={54} square={item.square} />}
                  title={item.name}
                  aside={item.when}
                  text={item.text}
                  fresh={item.unread}
                  onPress={keep}
                >
                  <IconButton icon="ph:info" label="Details" size={20} color={colour.muted} style={styles.action} />
                  <IconButton
                    icon="ph:trash"
                    label="Delete"
                    size={20}
                    color={colour.muted}
                    style={styles.action}
                    onPress={() => setDoomed(item)}
                  />
                </ListRow>
              </View>
            )}
          />
        </Screen>
      </View>
      <Dialog
        title="Delete Chat History"
        visible={doomed !== undefined}
        onClose={keep}
        actions={
          <>
            <Button kind="quiet" share onPress={keep}>
              Cancel
            </Button>
            <Button kind="danger" share onPress={keep}>
              Delete
            </Button>
          </>
        }
      >
        Are you sure you want to delete?
      </Dialog>
    </View>
  );
}

/**
 * The drawer is pinned to the top, bottom and left, and rounds its right corners alone; the hidden
 * overflow cuts the screen inside to that shape. The row of faces may neither grow nor shrink,
 * since a scroll view would otherwise take a share of the column's height from the messages. The
 * circle for choosing a character is 60 wide like the portraits beside it, and the fixed face
 * width makes long names end in one line instead of pushing their neighbours away.
 */
const styles = StyleSheet.create({
  drawer: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: 0,
    width: '95%',
    borderTopRightRadius: 28,
    borderBottomRightRadius: 28,
    overflow: 'hidden',
    ...elevation.float,
  },
  faces: { flexGrow: 0, flexShrink: 0, marginTop: space.m },
  facesRow: { gap: 6, paddingHorizontal: space.s },
  face: { width: 76, alignItems: 'center', gap: 6 },
  faceName: { color: colour.secondaryText, textAlign: 'center' },
  all: {
    width: 60,
    height: 60,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.tint,
  },
  search: { marginHorizontal: space.l, marginVertical: space.m },
  row: { paddingVertical: 11, paddingLeft: space.l, paddingRight: 6 },
  action: { width: 36 },
});
