import { expect, test } from 'vitest';
import { withoutSecrets } from './secrets.ts';

test.each([
  ['https://hook.eu1.make.test/x7jk2ldkfj3lksdjf9sdkfj2lk3jr9sd', 'https://hook.eu1.make.test/'],
  ['https://hooks.test/services/T01/B02/aB3dE5fG7hI9jK1lM3nO5pQ7?x=1', 'https://hooks.test/services/T01/B02/?x=1'],
  ['https://a.test/hooks/0a1b2c3d-0a1b-2c3d-4e5f-0a1b2c3d4e5f/run', 'https://a.test/hooks//run'],
  ['https://f.test/api/Order?code=AbCd1234efGH5678ijKL9012mnOP==&x=1', 'https://f.test/api/Order?code=&x=1'],
  ['https://f.test/run?sp=%2Ftriggers&sig=AbCd1234_efGH%2B5678-ijKL9012', 'https://f.test/run?sp=%2Ftriggers&sig='],
])('a webhook is shared without its key: %s', (address, shared) => {
  expect(withoutSecrets('url', address)).toBe(shared);
});

test.each([
  'https://a.test/how-to-get-from-a-to-b-in-2024-and-2025',
  'https://a.test/wiki/2024_Summer_Olympics_in_Paris',
  'https://a.test/covid19vaccinationcentre2024',
  'https://a.test/news/article-98765432109876',
  'https://a.test/list?id=PLrAXtmErZgOeiKm4sgNOknGvNjby9efdf',
  'https://a.test/shop?code=SUMMER-SALE-2024&postcode=SW1A1AA',
  'https://a.test/search/{{input}}?q={{match$0}}',
])('words and the numbers of pages are no keys: %s', (address) => {
  expect(withoutSecrets('url', address)).toBe(address);
});
