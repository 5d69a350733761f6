import { expect, test } from 'vitest'
import { insertFirstInHead, scanTags } from './tags.ts'

const names = (html: string) =>
  [...scanTags(html)].map(tag => `${tag.kind === 'end' ? '/' : ''}${tag.name}${tag.attributes}`)

test.each([
  ['a quoted bracket', '<a title="x > y" b>z</a>', ['a title="x > y" b', '/a']],
  ['a quote that opens no value', "<p class=it's>a</p>", ["p class=it's", '/p']],
  ['an empty comment', '<!--><b>-->', ['b']],
  ['a comment that mentions a tag', '<!-- <head> --><HEAD>', ['head']],
  ['a script that holds tags', '<script>"<base>"</SCRIPT ><i>', ['script', 'i']],
  ['raw text that never ends', '<style>a{}<b>', ['style']],
  ['a comparison in text', '1 < 2 <em>', ['em']],
  ['a doctype', '<!DOCTYPE html><html>', ['html']],
  ['an unfinished tag', '<p><img src="a', ['p']],
  ['a script that holds a script', '<script><!--<script></script><base>--></script><i>', ['script', 'i']],
  [
    'a drawing',
    '<svg><title/><style><b/></style></svg><i>',
    ['svg', 'title/', 'style', 'b/', '/style', '/svg', 'i'],
  ],
  [
    'text in a drawing',
    '<svg><desc><style><b></style></desc><p><style><b></style><i>',
    ['svg', 'desc', 'style', '/desc', 'p', 'style', 'i'],
  ],
])('reads the tags around %s', (_, html, expected) => {
  expect(names(html)).toEqual(expected)
})

test.each([
  [
    '<!-- <head> --><html><head lang="x"><title>a</title>',
    '<!-- <head> --><html><head lang="x">\nM<title>a</title>',
  ],
  ['<html class="a"><body>b', '<html class="a">\n<head>\nM\n</head><body>b'],
  [
    '<!doctype html><p>$&</p>',
    '<!doctype html>\n<html lang="en">\n<head>\nM\n</head>\n<body>\n<p>$&</p>\n</body>\n</html>',
  ],
])('puts markup into the real head of %s', (html, expected) => {
  expect(insertFirstInHead(html, 'M')).toBe(expected)
})
