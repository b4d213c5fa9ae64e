import { useState } from 'react';
import { ScrollView } from 'react-native';
import { Choices } from '../../../app/components/controls/Choices.tsx';
import { NumberRow } from '../../../app/components/controls/NumberRow.tsx';
import { Pagination } from '../../../app/components/controls/Pagination.tsx';
import { SwitchRow } from '../../../app/components/controls/SwitchRow.tsx';
import { EmptyState } from '../../../app/components/layout/EmptyState.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Hint } from '../../../app/components/layout/Hint.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { Section } from '../../../app/components/layout/Section.tsx';
import { BusyPopup } from '../../../app/components/overlays/BusyPopup.tsx';
import { Spinner } from '../../../app/components/pictures/Spinner.tsx';
import { Button } from '../../../design/Button.tsx';

const types = ['f32', 'f16', 'bf16', 'q8_0', 'q4_0'].map((value) => ({ value, label: value }));

export function Controls() {
  const [on, setOn] = useState(true);
  const [type, setType] = useState('f16');
  const [temperature, setTemperature] = useState('0.8');
  const [page, setPage] = useState(4);
  const [busy, setBusy] = useState(false);
  const popup = () => {
    setBusy(true);
    setTimeout(() => setBusy(false), 1500);
  };
  return (
    <Screen picture="characters/veyra_bg.jpg" cover={0.85}>
      <Header title="Controls" onBack={() => {}} />
      <ScrollView contentContainerStyle={{ padding: 20, gap: 28 }}>
        <Section title="Chat">
          <SwitchRow label="Haptics" text="A light touch with each word" value={on} onValueChange={setOn} />
          <SwitchRow label="Performance counters" value={false} onValueChange={setOn} />
          <SwitchRow label="Not for this phone" value disabled onValueChange={setOn} />
        </Section>
        <Section title="Sampling">
          <NumberRow
            label="Temperature"
            text="How bold the next word may be"
            value={temperature}
            onChangeText={setTemperature}
          />
          <NumberRow label="Top-K" value="abc" error="Please enter a number" onChangeText={setTemperature} />
          <Choices label="Cache type" options={types} value={type} onChange={setType} />
          <Hint>Smaller types need less memory and are a little less exact.</Hint>
          <Hint tone="warning">This uploads your message.</Hint>
        </Section>
        <Pagination page={page} totalPages={10} goToPage={setPage} />
        <Button icon="ph:export" onPress={popup}>
          Back up
        </Button>
        <Button busy>Restoring</Button>
        <Spinner />
        <EmptyState icon="ph:chats-circle" action={{ label: 'Start one', onPress: popup }}>
          No chats with this character yet.
        </EmptyState>
        <BusyPopup visible={busy}>Packing your chats...</BusyPopup>
      </ScrollView>
    </Screen>
  );
}
