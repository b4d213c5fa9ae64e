import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { Composer } from '../../../app/components/controls/Composer.tsx';
import { SearchField } from '../../../app/components/controls/SearchField.tsx';
import { Card } from '../../../app/components/layout/Card.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { ListRow } from '../../../app/components/layout/ListRow.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { Tag } from '../../../app/components/layout/Tag.tsx';
import { AppIcon } from '../../../app/components/pictures/AppIcon.tsx';
import { Orb } from '../../../app/components/pictures/Orb.tsx';
import { Portrait } from '../../../app/components/pictures/Portrait.tsx';
import { Ring } from '../../../app/components/pictures/Ring.tsx';
import { IconButton } from '../../../design/IconButton.tsx';

const nothing = () => {};

/** What lists and screens are put together from. */
export function Rows() {
  const [text, setText] = useState('');
  const [chosen, setChosen] = useState(true);
  return (
    <Screen picture="characters/veyra_bg.jpg" cover={0.7}>
      <Header title="Rows" onBack={nothing}>
        <IconButton icon="ph:gear-six" label="Settings" />
      </Header>
      <ScrollView contentContainerStyle={{ padding: 20, gap: 16 }}>
        <SearchField value={text} onChangeText={setText} placeholder="Search" />
        <ListRow
          isUnread
          picture={<Portrait source="characters/isabella.jpg" name="Isabella" size={50} />}
          title="Isabella"
          aside="January 1, 2027"
          text="The rain stopped. Shall we walk?"
          onPress={nothing}
        />
        <ListRow
          picture={<Portrait name="Somebody without a picture" size={50} square ring />}
          title="Somebody with a name that is too long for one line"
          onPress={nothing}
        />
        <Card opens lead="ph:gear-six" title="Settings" detail="A card that leads somewhere" onPress={nothing} />
        <Card chosen={chosen} lead="ph:cpu" title="To choose" onPress={() => setChosen(!chosen)} />
        <Card adds lead="ph:plus" title="Add another" onPress={nothing} />
        <Card disabled lead="ph:cpu" title="Not now" onPress={nothing} />
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: 16 }}>
          <AppIcon source="apps/agents/icon.webp" />
          <Ring share={0.64} size={60} label="Download" />
          <Tag>maths</Tag>
          <Tag>sailing</Tag>
        </View>
        <View style={{ alignItems: 'center' }}>
          <Orb />
        </View>
      </ScrollView>
      <Composer value={text} onChangeText={setText} onSend={() => setText('')} onAdd={nothing} />
    </Screen>
  );
}
