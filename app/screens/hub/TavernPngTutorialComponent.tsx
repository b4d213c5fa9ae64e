/*
 * Teaches the user what a TavernPNG is, where to find such cards and how to import them. The texts
 * are kept as English constants and translated when rendered. Links to outside sites pass through
 * a confirmation before the address is opened.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Section } from '../../components/layout/Section.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { CHARACTER_CARDS_URL, VEYRA_WEBSITE_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { isConfirmed } from '../../services/utils/alerts.ts';

/**
 * Each sentence also serves as its React key, so no two may be equal. The same holds for the
 * pictures of the steps and the addresses of the sites.
 */
const ABOUT = [
  'A TavernPNG is a PNG image that has the information of a character encoded in it.',
  'Veyra can import these images directly when you create a character.',
];

/** Sites whose address is configured. */
const SITES = [
  {
    address: CHARACTER_CARDS_URL,
    name: CHARACTER_CARDS_URL.replace(/^https?:\/\/([^/]+).*/, '$1'),
    text: 'A wide selection with longer descriptions, better suited to a PC.',
  },
  {
    address: VEYRA_WEBSITE_URL,
    name: 'Veyra Cloud',
    text: 'A smaller selection, re-written for use on phones.',
  },
].filter(({ address }) => address);

/**
 * Shown in this order, each text above its picture.
 */
const STEPS = [
  {
    text: 'Websites usually let you download a character as a TavernPNG.',
    picture: 'cards/downloadtavernpng.jpg',
  },
  {
    text: 'Once it is on this computer, import it when you create a character: the button is called "Import from Tavern PNG".',
    picture: 'cards/importbutton.jpg',
  },
  {
    text: "The character's information is then filled in, and you can save it as your own character.",
    picture: 'cards/goldie.jpg',
  },
];

/**
 * Text of the confirmation shown before an outside site opens.
 */
const LEAVING =
  "You are leaving Veyra to an external third-party website. Content shown on these websites are outside of Veyra's control, and may not be suitable for all ages. Veyra takes no responsibility nor have any control over what content is displayed.";

/** Explains where to find character cards, and how to import them. */
export function TavernPngTutorialComponent() {
  // Sites without an address were filtered out when the module loaded. If none is left, the
  // sentence that introduces them is dropped as well. The first site is named after the host in
  // its address, which the pattern cuts out by removing the scheme and everything from the first
  // slash after it.
  return (
    <>
      <Section title={t('Veyra supports TavernPNG')}>
        {ABOUT.map((text) => (
          <LocalisedText key={text}>{text}</LocalisedText>
        ))}
        {SITES.length ? <LocalisedText>You can find them on outside sources, such as:</LocalisedText> : null}
        {SITES.map((site) => (
          <SiteLink key={site.address} {...site} />
        ))}
      </Section>
      <Section title={t('How to import TavernPNG characters?')} gap={space.l}>
        {STEPS.map(({ text, picture }) => (
          <View key={picture} style={styles.step}>
            <LocalisedText>{text}</LocalisedText>
            <AppImage source={picture} style={styles.picture} />
          </View>
        ))}
      </Section>
    </>
  );
}

function SiteLink({ address, name, text }: { address: string; name: string; text: string }) {
  // The link is nested in the surrounding text, so the description continues on the same line but
  // only the name can be pressed.
  return (
    <Text>
      <Text role="link" onPress={() => void leaveFor(address)} style={styles.link}>
        {t(name)}
      </Text>
      {` - ${t(text)}`}
    </Text>
  );
}

async function leaveFor(address: string): Promise<void> {
  // Declining ends here without opening anything. The caller does not wait for the result.
  if (await isConfirmed('Opening External Link', LEAVING, { text: 'Open' })) await openAddress(address);
}

/**
 * The picture is 300 wide but shrinks with a narrower parent, while its height stays at 255.
 */
const styles = StyleSheet.create({
  link: { fontWeight: '700', color: colour.hyperlink, textDecorationLine: 'underline' },
  step: { gap: space.m },
  picture: { width: 300, maxWidth: '100%', height: 255, alignSelf: 'center', borderRadius: radius.m },
});
