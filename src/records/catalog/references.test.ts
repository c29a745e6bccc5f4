/*
 * Makes a reference out of one hand-written reply and checks what a record would keep of it. The
 * reply leaves out most optional members, so the expectations show which defaults stand in for
 * them.
 */
import { expect, test } from 'vitest';
import type { CatalogItemDetailReply } from './catalog-types';
import { catalogReferenceFromDetail } from './references';

test('a selected item becomes a copy that later changes of the reply don’t reach', () => {
  const value = { low: [1, 2] };
  const source = {
    key: 'doc-1',
    publisher: null,
    title: 'Data sheet',
    url: null,
    documentRevision: '2',
    publishedOn: null,
    licenseStatus: null,
  };
  const reply: CatalogItemDetailReply = {
    catalogRevision: 'r7',
    sourceSha256: 'abc',
    detail: {
      item: { key: 'k1', category: 'turret', canonicalName: 'Ridge turret', sku: 'S1', lifecycle: 'retired' },
      facts: [
        { fieldKey: 'turret.range', value, source },
        { fieldKey: 'turret.click_value', value: 0.1, key: 'f2', contextKey: 'cold', unit: 'mil' },
      ],
      relatedItems: [],
    },
  };
  const reference = catalogReferenceFromDetail(reply);
  // This has to come after the conversion and before the checks: a shared array would show up
  // below as [1, 2, 3].
  value.low.push(3);
  expect(reference).toMatchObject({
    researchKey: 'k1',
    categoryCode: 'turret',
    catalogRevision: 'r7',
    catalogSourceHash: 'abc',
    canonicalName: 'Ridge turret',
    variant: '',
    sku: 'S1',
    lifecycleStatus: 'retired',
  });
  // The first fact gives only its field, value and source, and so shows every default, with a null
  // publisher turned into an empty string.
  expect(reference.publishedFacts).toEqual([
    {
      factKey: null,
      fieldKey: 'turret.range',
      value: { low: [1, 2] },
      unit: null,
      valueKind: 'published',
      verificationStatus: 'unverified',
      contextKey: 'default',
      velocityBandKey: 'all',
      velocityMinMps: null,
      velocityMaxMps: null,
      selectionRole: null,
      source: {
        researchKey: 'doc-1',
        publisher: '',
        title: 'Data sheet',
        url: null,
        documentRevision: '2',
        publishedOn: null,
        licenseStatus: null,
      },
    },
    expect.objectContaining({ factKey: 'f2', contextKey: 'cold', unit: 'mil' }),
  ]);
  // `objectContaining` lets additional members pass, so the missing source needs its own check.
  expect(reference.publishedFacts[1]).not.toHaveProperty('source');
});
