import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { DragGrid } from '../../../app/components/layout/DragGrid.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { ImageViewer } from '../../../app/components/overlays/ImageViewer.tsx';
import { AppImage } from '../../../app/components/pictures/AppImage.tsx';
import { CHARACTERS } from '../../../app/models/characters/CHARACTERS.ts';
import { Button } from '../../../design/Button.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';

const pictures = CHARACTERS.map((character) => character.backgroundImageName);

/** Things to drag, swipe and change. */
export function Moving() {
  const [items, setItems] = useState(() => CHARACTERS.slice(0, 13));
  const [said, setSaid] = useState('');
  const [at, setAt] = useState(0);
  const [viewed, setViewed] = useState<number | null>(null);
  return (
    <Screen picture={pictures[at]} cover={0.4}>
      <Header title="Moving" onBack={() => {}} />
      <ScrollView contentContainerStyle={{ padding: 20, gap: 16 }}>
        <Button kind="quiet" onPress={() => setAt((at + 1) % pictures.length)}>
          Next background
        </Button>
        <Button kind="quiet" onPress={() => setViewed(1)}>
          Pictures
        </Button>
        <Text testID="said">{said || items.map(({ id }) => id).join(' ')}</Text>
        <DragGrid
          items={items}
          columns={3}
          rowHeight={140}
          keyOf={(item) => item.id}
          nameOf={(item) => item.charCard.data.name}
          onRelease={(order, dragged, onto) => {
            setItems(order);
            setSaid(onto ? `${dragged.id} onto ${onto.id}` : '');
          }}
          render={(item, target) => (
            <Press style={{ padding: 8, flex: 1 }} onPress={() => setSaid(`pressed ${item.id}`)}>
              <AppImage
                source={item.imageName}
                style={{ flex: 1, borderRadius: 14, borderWidth: 3, borderColor: target ? 'gold' : 'transparent' }}
              />
              <Text as="small">{item.charCard.data.name}</Text>
            </Press>
          )}
        />
        <View style={{ height: 100 }} />
      </ScrollView>
      <ImageViewer sources={pictures} index={viewed} onClose={() => setViewed(null)} />
    </Screen>
  );
}
