import type { ZernioStandIn } from './stand-in.ts'

/** People who wrote to the company, and numbers for what it will post. */
export function fillNetworks({ inbox, posts, accounts }: ZernioStandIn) {
  const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  for (const { id } of accounts.accounts)
    posts.numbers.set(id, { views: 840, likes: 31, comments: 4, clicks: 12 })
  inbox.reachable.add('ada')
  inbox.conversations.push({
    id: 'conversation-karin',
    accountId: 'ig',
    platform: 'instagram',
    participantName: 'Karin Lind',
    participantUsername: 'karin.lind',
    messages: [
      {
        id: 'm1',
        direction: 'incoming',
        senderName: 'Karin Lind',
        message: 'Do you have berths for a 14 metre boat in July?',
        createdAt: ago(3),
      },
    ],
  })
  inbox.commentedPosts.push({
    id: 'instagram-post-1',
    accountId: 'ig',
    platform: 'instagram',
    content: 'The season opens.',
    createdTime: ago(20),
    comments: [
      {
        id: 'c1',
        message: 'Is there room for two boats side by side?',
        createdTime: ago(5),
        from: { name: 'Per Holm', username: 'per.holm' },
        canReply: true,
        canHide: true,
      },
    ],
  })
  inbox.mentions.push({
    id: 'mention-1',
    platform: 'linkedin',
    accountId: 'li',
    content: 'We book our berths with Havn these days.',
    authorName: 'Smögens Gästhamn',
    permalink: 'https://networks.example/li/mention-1',
    publishedAt: ago(30),
  })
  posts.outside.push({
    _id: 'outside-1',
    content: 'A quiet evening at the pier.',
    platform: 'instagram',
    platformPostUrl: 'https://networks.example/ig/outside-1',
    publishedAt: ago(70),
    mediaType: 'image',
    analytics: { views: 310, likes: 22, comments: 1, lastUpdated: ago(1) },
    platforms: [{ accountId: 'ig', accountUsername: '@havn.boats', platform: 'instagram' }],
  })
}
