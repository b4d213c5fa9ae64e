/*
 * Draws the start screen: a greeting with the orb to tap, then four cards that lead on to other
 * places. It takes no props and keeps no state, so the history screen can use it whole as the
 * backdrop of its drawer. A change here therefore shows up there as well.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Card } from '../../../app/components/Card.tsx';
import { IconButton } from '../../../app/components/IconButton.tsx';
import { Orb } from '../../../app/components/Orb.tsx';
import { Press } from '../../../app/components/Press.tsx';
import { Screen } from '../../../app/components/Screen.tsx';
import { Text } from '../../../app/components/Text.tsx';
import { colour, onPicture, space } from '../../../app/components/theme.ts';

/**
 * Gives the cards a press handler without any effect.
 */
const nothing = () => {};

/**
 * The history button comes after the scroll view, not inside it, so it stays in its corner while
 * the column scrolls beneath. The last card has no detail, which shows a card with its title alone
 * next to the fuller ones.
 */
export const Home = () => (
  <Screen picture="characters/veyra_bg.jpg">
    <ScrollView contentContainerStyle={styles.column}>
      <View style={styles.hero}>
        <Text style={[onPicture, { color: colour.secondaryText }]}>Veyra</Text>
        <Text as="display" style={onPicture}>
          Tap to chat
        </Text>
        <Press aria-label="Chat with Veyra" style={styles.orb}>
          <Orb />
        </Press>
        <Text as="note" style={onPicture}>
          To get the most out of Veyra
        </Text>
        <Text as="heading" style={onPicture}>
          Try the following
        </Text>
      </View>
      <Card
        opens
        lead="ph:pencil-simple"
        title="Edit profile"
        detail="It looks like this is your first time using Veyra. Tell her a bit about yourself!"
        onPress={nothing}
      />
      <Card
        opens
        lead="ph:users-three"
        title="Choose personalities"
        detail="Try talking to Veyra as a different character"
        onPress={nothing}
      />
      <Card
        opens
        lead="ph:squares-four"
        title="Your apps"
        detail="Add features to Veyra in the form of “mini-apps”"
        onPress={nothing}
      />
      <Card opens lead="ph:gear-six" title="Settings" onPress={nothing} />
    </ScrollView>
    <IconButton icon="ph:clock-counter-clockwise" label="Chat history" backed style={styles.history} />
  </Screen>
);

/**
 * The top padding of 72 lets the column start below the history button, which sits 17 from the
 * top. The hero's bottom margin adds to the gap of the column, so the first card stands twice as
 * far from the hero as the cards do from each other.
 */
const styles = StyleSheet.create({
  column: { gap: space.m, paddingHorizontal: space.xl, paddingTop: 72, paddingBottom: 30 },
  hero: { alignItems: 'center', marginBottom: space.m },
  orb: { marginVertical: 28 },
  history: { position: 'absolute', top: 17, right: 20 },
});
