import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { ColourPicker } from '../../../app/components/controls/ColourPicker.tsx';
import { DropDown } from '../../../app/components/controls/DropDown.tsx';
import { Field } from '../../../app/components/controls/Field.tsx';
import { ModernInput } from '../../../app/components/controls/ModernInput.tsx';
import { SelectCharacters } from '../../../app/components/controls/SelectCharacters.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { SingleImageManager } from '../../../app/components/pictures/SingleImageManager.tsx';
import { CHARACTERS } from '../../../app/models/characters/CHARACTERS.ts';

const nothing = () => {};

export function Forms() {
  const [name, setName] = useState('Isabella');
  const [bad, setBad] = useState('');
  const [tool, setTool] = useState<string | null>(null);
  const [shade, setShade] = useState('#47a6ff');
  return (
    <Screen picture="dark_bg.jpg" cover={0.85}>
      <Header title="Forms" onBack={nothing} />
      <ScrollView contentContainerStyle={{ padding: 20, gap: 16 }}>
        <View>
          <ModernInput
            label="Character Name"
            value={name}
            onChangeText={setName}
            infoText="As the character is called in chats"
          />
          <ModernInput label="Scenario" value={bad} onChangeText={setBad} multiline error="A scenario is required" />
        </View>
        <Field label="Address" value={name} onChangeText={setName} error="This is no address" />
        <DropDown
          label="Tool"
          value={tool}
          onChange={setTool}
          options={['Weather', 'Calendar', 'Notes'].map((label) => ({ label, value: label }))}
        />
        <SelectCharacters
          chars={CHARACTERS.slice(0, 7)}
          multiple
          initiallySelected={[CHARACTERS[1]?.id ?? '']}
          onSelect={nothing}
        />
        <SingleImageManager
          title="Portrait"
          subtitle="Shown in chats and lists"
          imageSource="characters/hana.jpg"
          onPress={nothing}
          onRemove={nothing}
        />
        <SingleImageManager title="Background" subtitle="Behind the chat" onPress={nothing} />
        <SingleImageManager title="Locked" subtitle="Comes with the character" isLocked onPress={nothing} />
        <ColourPicker label="Text colour" value={shade} onChange={setShade} />
      </ScrollView>
    </Screen>
  );
}
