/*
 * Draws the inference settings as three sections of the same build: models, prompts and vision. In
 * each, a card for adding something comes first and the chosen entry follows, with a switch button
 * at its end. All texts are fixed and the handlers are empty, so a press changes nothing on the
 * page.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { AppIcon } from '../../../app/components/AppIcon.tsx';
import { AppImage } from '../../../app/components/AppImage.tsx';
import { Card } from '../../../app/components/Card.tsx';
import { Header } from '../../../app/components/Header.tsx';
import { IconButton } from '../../../app/components/IconButton.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { Section } from '../../../app/components/Section.tsx';
import { colour, space } from '../../../app/components/theme.ts';

/**
 * One empty function for the header and all cards, in place of a new one at every render.
 */
const nothing = () => {};
/**
 * One element, made once and used at the end of all three chosen cards. React elements are never
 * changed after they are made, so sharing one is fine; a switch that needs its own handler or
 * label has to become a function or component.
 */
const swap = (
  <IconButton icon="ph:swap" label="Switch" size={22} color={colour.primary} style={{ backgroundColor: colour.tint }} />
);

/**
 * The lead of a card is either an icon name, as on the adding cards, or a finished element, as on
 * the chosen ones.
 */
export const Engine = () => (
  <Screen picture="characters/veyra_bg.jpg">
    <Header title="Inference Settings" text="Configure advanced inference settings for Veyra" onBack={nothing} />
    <ScrollView contentContainerStyle={styles.content}>
      <Section title="My Models" tags={['GGUF', 'PTE', 'Cloud']}>
        <Card
          adds
          lead="ph:plus"
          title="Add Custom Model"
          detail="Can be a local file or a cloud model"
          onPress={nothing}
        />
        <Card
          chosen
          lead={<AppImage source="models/gemma-2-2b.webp" style={styles.model} />}
          title="gemma-2-2b-it-Q4_K_M"
          detail="models/gemma-2-2b-it-Q4_K_M.gguf"
          end={swap}
          onPress={nothing}
        />
      </Section>
      <Section title="My Prompts">
        <Card adds lead="ph:plus" title="Add Custom Prompt" detail="Add/edit your own prompts" onPress={nothing} />
        <Card
          chosen
          lead={<AppIcon icon="ph:book-open-text-fill" colour="#6a4fd0" size={44} />}
          title="Gemma"
          detail="Gemma family models prompt format"
          end={swap}
          onPress={nothing}
        />
      </Section>
      <Section title="LLM Vision">
        <Card
          adds
          lead="ph:plus"
          title="Add Vision Model"
          detail="Can be a local vision encoder or an RAG based"
          onPress={nothing}
        />
        <Card
          chosen
          lead={<AppIcon icon="ph:eye-slash-fill" colour="#5d6f88" size={44} />}
          title="No vision model"
          detail="No vision capabilities enabled."
          end={swap}
          onPress={nothing}
        />
      </Section>
    </ScrollView>
  </Screen>
);

/**
 * The model picture is 44 by 44 to match the icons of size 44 on the other chosen cards. Change
 * both together, or the titles no longer line up from section to section.
 */
const styles = StyleSheet.create({
  content: { gap: 28, padding: space.xl },
  model: { width: 44, height: 44, borderRadius: 12 },
});
